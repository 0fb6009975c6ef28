/*
 * Exercises the real `AuthProvider` against a fake backend client and reads the outcome from the
 * text of one button. A test first sets the shared `backend` object, then renders with `open()`,
 * then speaks as the auth client through `backend.notify`, which is filled in when the provider
 * subscribes. The fake looks up its replies at the moment of each call, so they can be changed
 * between two events. Storage and the replies are put back before each test, and timers, spies and
 * globals after it.
 */
import type { AuthChangeEvent, Session } from '@supabase/supabase-js'
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { Link, MemoryRouter, useLocation } from 'react-router'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { AuthProvider, useAuth } from './AuthProvider'
import { isMfaVerified, markMfaVerified } from './mfaDevice'

type Listener = (event: AuthChangeEvent, session: Session | null) => void
/**
 * The outcome is told by `status`: `readUserRole` takes 0 and 401 for no answer and 403 for a
 * refusal. There is no `error` here, so a 403 carries no hint and reads as an owed code, not as a
 * block.
 */
type Reply = { data: { role: string } | null; status: number }

/**
 * `vi.mock` is moved above the imports, so its factory can only use what is hoisted as well.
 */
const backend = vi.hoisted(() => ({
  openedWithSession: false,
  stored: null as { user: { id: string } } | null,
  notify: (() => {}) as Listener,
  role: (async () => ({ data: null, status: 200 })) as (userId: string) => Promise<Reply>,
  signOut: async (): Promise<{ error: Error | null }> => ({ error: null }),
}))

vi.mock('../backendClient', () => ({
  SESSION_KEY: 'session',
  openedForNewPassword: false,
  // A getter, because a plain property would keep the value from when the factory ran.
  get openedWithSession() {
    return backend.openedWithSession
  },
  backendClient: {
    auth: {
      onAuthStateChange: (listener: Listener) => {
        backend.notify = listener
        // The real client tells of a stored session before it answers the question for it.
        Promise.resolve().then(() => listener('INITIAL_SESSION', backend.stored as Session | null))
        return { data: { subscription: { unsubscribe: () => {} } } }
      },
      getSession: async () => ({ data: { session: backend.stored }, error: null }),
      // Called through the object, so that a reply or spy put in later is used.
      signOut: () => backend.signOut(),
      // 400 is the one status after which `renew` compares the tokens and may end the session.
      refreshSession: async () => ({ error: { status: 400 } }),
    },
    functions: { invoke: async () => ({}) },
    from: (table: string) => {
      if (table !== 'user_roles') return { update: () => ({ eq: () => ({ eq: async () => ({}) }) }) }
      // Follows the chain in `readUserRole` call by call; a step added there is needed here too.
      const of = (_column: string, id: string) => ({
        setHeader: () => ({ maybeSingle: () => backend.role(id) }),
      })
      return { select: () => ({ eq: of }) }
    },
  },
}))

/**
 * The id serves as the token too, so a stored session and an event for the same user carry equal
 * tokens, as `renew` needs to recognise the refused one.
 */
const sessionOf = (id: string) => ({ user: { id, updated_at: '1' }, access_token: id }) as unknown as Session

function WhoIsThere() {
  const { user, userRole, loading, signOut } = useAuth()
  const { pathname } = useLocation()
  return (
    <button type="button" onClick={signOut}>
      {loading ? 'loading' : `${user?.id ?? 'nobody'} ${userRole ?? 'no role'} on ${pathname}`}
    </button>
  )
}

function open(path = '/dashboard') {
  return render(
    <QueryClientProvider client={new QueryClient()}>
      <MemoryRouter initialEntries={[path]}>
        <AuthProvider>
          <WhoIsThere />
          <Link to="/pos">Open the till</Link>
        </AuthProvider>
      </MemoryRouter>
    </QueryClientProvider>,
  )
}

/**
 * A kept session has two places: the client's answer, and the storage under the mocked
 * `SESSION_KEY`.
 */
const store = (session: Session) => {
  backend.stored = session
  localStorage.setItem('session', JSON.stringify(session))
}

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  Object.assign(backend, {
    openedWithSession: false,
    stored: null,
    role: async () => ({ data: { role: 'branch_manager' }, status: 200 }),
    signOut: async () => ({ error: null }),
  })
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

afterEach(() => {
  // Fake timers left on would hang the later tests that wait on a real `setTimeout`.
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

describe('a session that was kept', () => {
  const otherTab = { held: [{ name: 'tillora.signedIn' }] }
  const nobody = { held: [] }
  it.each<[string, { flag?: boolean; locks?: object[]; link?: boolean }, string]>([
    ['belongs to this tab', { flag: true }, 'lerato branch_manager on /dashboard'],
    ['is shared with a tab that is still open', { locks: [otherTab] }, 'lerato branch_manager on /dashboard'],
    [
      'is shared with a tab that is being reloaded',
      { locks: [nobody, otherTab] },
      'lerato branch_manager on /dashboard',
    ],
    ['came with a link from an e-mail', { link: true }, 'lerato branch_manager on /dashboard'],
    ['is left over from a closed browser', {}, 'nobody no role on /dashboard'],
  ])('that %s', async (_, { flag, locks, link }, expected) => {
    store(sessionOf('lerato'))
    if (flag) sessionStorage.setItem('browser_session_active', 'true')
    backend.openedWithSession = link ?? false
    // Replaces the whole navigator. `onLine` has to be true, or `readUserRole` gives up before
    // asking. Each lock query takes the next snapshot, and then finds nobody: with `[nobody,
    // otherTab]` the first query sees no other tab and the second sees one.
    vi.stubGlobal('navigator', {
      userAgent: 'Chrome',
      onLine: true,
      locks: { query: async () => locks?.shift() ?? nobody, request: async () => {} },
    })
    open()
    expect(await screen.findByText(expected, {}, { timeout: 5000 })).toBeVisible()
  })
})

it('is nobody whose session was ended while it was being read', async () => {
  store(sessionOf('lerato'))
  sessionStorage.setItem('browser_session_active', 'true')
  open('/pos')
  await act(async () => {
    // The client has told of the stored session by now, and has not yet answered the question for it.
    await Promise.resolve()
    // `backend.stored` still holds the session, so the answer still to come names lerato, and must
    // not undo the sign-out.
    backend.notify('SIGNED_OUT', null)
  })
  // Leaves time for that late answer; a check made at once could pass before it arrives.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(screen.getByRole('button')).toHaveTextContent('nobody')
})

it('signs out whose session the backend takes no longer, and doesn’t ask for ever', async () => {
  store(sessionOf('lerato'))
  sessionStorage.setItem('browser_session_active', 'true')
  backend.signOut = async () => {
    backend.notify('SIGNED_OUT', null)
    return { error: null }
  }
  backend.role = vi.fn(async () => {
    // The event makes the provider read a missing role again, so asking again after a 401 would go
    // round in a circle. The count below shows that it ends after one.
    setTimeout(() => window.dispatchEvent(new Event('tillora:connectivity-ok')))
    // Leads through `renew` to the end of the session. `renewedAt` outlives a test, so another 401
    // in this file within a minute would skip the renewal.
    return { data: null, status: 401 }
  })
  open()
  await screen.findByText(/nobody/)
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(backend.role).toHaveBeenCalledTimes(1)
})

it('keeps a known role without a connection, never lends it to the next user, and reads theirs later', async () => {
  open()
  await screen.findByText(/nobody/)
  act(() => backend.notify('SIGNED_IN', sessionOf('lerato')))
  await screen.findByText(/^lerato branch_manager/)

  // Status 0 means that nothing was learned, unlike a reply without a role, so the same user keeps
  // the known one.
  backend.role = async () => ({ data: null, status: 0 })
  act(() => backend.notify('TOKEN_REFRESHED', sessionOf('lerato')))
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(screen.getByRole('button')).toHaveTextContent('lerato branch_manager')

  act(() => backend.notify('SIGNED_IN', sessionOf('sipho')))
  // Checked without waiting: lerato's role must not show for sipho even briefly.
  expect(screen.getByRole('button')).toHaveTextContent('loading')
  await screen.findByText(/^sipho no role/)

  backend.role = async () => ({ data: { role: 'waiter' }, status: 200 })
  act(() => void window.dispatchEvent(new Event('tillora:connectivity-ok')))
  await screen.findByText(/^sipho waiter/)
})

it('takes somebody who still owes his code for nobody at any moment, and ends his session', async () => {
  store(sessionOf('lerato'))
  sessionStorage.setItem('browser_session_active', 'true')
  backend.role = async () => ({ data: null, status: 403 })
  const signOut = vi.spyOn(backend, 'signOut')
  const seen = new Set<string>()
  // Collects the page's text after each batch of changes, since a name that shows briefly would
  // escape a look at the final state.
  const watcher = new MutationObserver(() => seen.add(document.body.textContent!))
  watcher.observe(document.body, { subtree: true, childList: true, characterData: true })
  open()
  await screen.findByText(/^nobody/)
  watcher.disconnect()
  expect([...seen].join()).not.toContain('lerato')
  expect(signOut).toHaveBeenCalled()
})

it.each<[string, AuthChangeEvent, Session | null]>([
  ['signed out', 'SIGNED_OUT', null],
  ['made way for another', 'SIGNED_IN', sessionOf('sipho')],
])('forgets the second factor of somebody who has %s in another tab', async (_, event, session) => {
  open()
  await screen.findByText(/nobody/)
  act(() => backend.notify('SIGNED_IN', sessionOf('lerato')))
  markMfaVerified()
  // A renewed token of the same user must keep the mark, which shows that the next event is what
  // clears it.
  act(() => backend.notify('TOKEN_REFRESHED', sessionOf('lerato')))
  expect(isMfaVerified()).toBe(true)
  act(() => backend.notify(event, session))
  expect(isMfaVerified()).toBe(false)
})

it('signs out for good when the server cannot be told', async () => {
  store(sessionOf('lerato'))
  sessionStorage.setItem('browser_session_active', 'true')
  // This reply sends no `SIGNED_OUT`, so the provider has to finish without the client's event.
  backend.signOut = async () => ({ error: new Error('Failed to fetch') })
  open()
  fireEvent.click(await screen.findByText(/^lerato/))
  await screen.findByText('nobody no role on /')
  expect(localStorage.getItem('session')).toBeNull()
})

describe('a user who has left', () => {
  const MINUTE = 60_000
  async function signedInAt(path: string) {
    // Set before rendering, so that the provider's timers are fake too. The clock also runs along
    // with real time, or `findByText` would wait for ever.
    vi.useFakeTimers({ shouldAdvanceTime: true })
    open(path)
    await screen.findByText(/nobody/)
    act(() => backend.notify('SIGNED_IN', sessionOf('lerato')))
    await screen.findByText(/^lerato/)
  }
  const pass = (minutes: number) => act(() => vi.advanceTimersByTimeAsync(minutes * MINUTE))
  const isSignedIn = () => screen.getByRole('button').textContent!.startsWith('lerato')

  // A limit of null means never, tried with 600 minutes. For 30, the user must still be there at
  // 29.9 minutes and be gone after 30.1.
  it.each([
    ['/dashboard', false, 30],
    ['/pos', false, 120],
    ['/kitchen', false, 960],
    ['/pos', true, null],
  ])('on %s (trusted terminal: %s) is signed out after %s minutes', async (path, trusted, limit) => {
    if (trusted) localStorage.setItem('terminal_device_trust', '{"v":2,"deviceId":"d1"}')
    await signedInAt(path)
    await pass((limit ?? 600) - 0.1)
    expect(isSignedIn()).toBe(true)
    await pass(0.2)
    await waitFor(() => expect(isSignedIn()).toBe(limit === null))
  })

  it('is no manager who has just made the device a till: it would be gone in the morning', async () => {
    await signedInAt('/terminal-login')
    localStorage.setItem('terminal_device_trust', '{"v":2,"deviceId":"d1"}')
    fireEvent.click(screen.getByRole('link'))
    // Far beyond the 120 minutes of an untrusted till, so it passes only if the trust written
    // after sign-in counts.
    await pass(600)
    expect(isSignedIn()).toBe(true)
  })

  it('is not one who works in another tab, or moves the mouse now and then', async () => {
    await signedInAt('/dashboard')
    await pass(20)
    fireEvent.mouseMove(window)
    await pass(20)
    localStorage.setItem('tillora.lastActivityAt', String(Date.now()))
    // 60 minutes in, but only 20 after the other tab's activity at 40. Eleven more make 31, past
    // the limit of 30.
    await pass(20)
    expect(isSignedIn()).toBe(true)
    await pass(11)
    await waitFor(() => expect(isSignedIn()).toBe(false))
  })

  it('is signed out by the first touch after a night in which the computer slept', async () => {
    await signedInAt('/dashboard')
    // Moves the clock without firing timers, as sleep does. The move of the mouse must be judged
    // by the old activity before it counts as new.
    vi.setSystemTime(Date.now() + 600 * MINUTE)
    fireEvent.mouseMove(window)
    await waitFor(() => expect(isSignedIn()).toBe(false))
  })
})
