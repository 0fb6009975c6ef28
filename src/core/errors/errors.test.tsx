/*
 * Exercises the path of a failure from the reporter to a stubbed backend, along with the address
 * cleaner, the crash screen and the guard around DOM methods. Requests end up in the shared
 * `backend` object, which records them and answers through a reply that a test can swap. Time is
 * faked and that object is reset before each test. Tests of the reporter then load their own copy
 * of its module, so limits used up in one don't carry over to the next.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { hardenNodeMethod } from './domGuard'
import { ErrorBoundary } from './ErrorBoundary'
import { safeAddress } from './safeAddress'

type Call = { name: string; body: Record<string, unknown> & { context: Record<string, unknown> } }
/**
 * Hoisted because `vi.mock` is lifted above the imports, and its factory needs this object by
 * then.
 */
const backend = vi.hoisted(() => ({ calls: [] as Call[], reply: async (): Promise<unknown> => ({}) }))

vi.mock('../backendClient', () => ({
  BACKEND_URL: 'https://backend.test',
  BACKEND_ANON_KEY: 'anon',
  backendClient: {
    auth: { getSession: async () => ({ data: { session: { user: { email: 'lerato@shop.test' } } } }) },
    functions: {
      // The call is recorded before the reply is asked for, so a request that never gets an answer
      // counts too.
      invoke: (name: string, { body }: { body: Call['body'] }) => {
        backend.calls.push({ name, body })
        return backend.reply()
      },
    },
  },
}))

/**
 * Kept for `afterEach`: an assignment over `console.error` isn't undone by `restoreAllMocks`,
 * which knows only spies.
 */
const consoleError = console.error

async function freshReporter() {
  vi.resetModules()
  return import('./errorReporter')
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  // Fills the same object again instead of making a new one, since the mocked client holds on to
  // it.
  Object.assign(backend, { calls: [], reply: async () => ({}) })
})

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  console.error = consoleError
  window.history.replaceState(null, '', '/')
})

describe('the error reporter', () => {
  it('sends a repeat after half a minute, and at most twenty reports a minute', async () => {
    const { logError } = await freshReporter()
    const report = (errorMessage: string) => logError({ errorType: 'TEST', errorMessage })
    await report('same')
    vi.advanceTimersByTime(10_000)
    await report('same')
    expect(backend.calls).toHaveLength(1)
    // Now at 31 seconds. The call from the start still counts towards the minute, so 19 of the
    // next 25 get through.
    vi.advanceTimersByTime(21_000)
    for (let count = 0; count < 25; count++) await report(count ? `other ${count}` : 'same')
    expect(backend.calls).toHaveLength(20)
    // Just over a minute after the burst, so none of those twenty count any longer.
    vi.advanceTimersByTime(60_001)
    await report('later')
    expect(backend.calls).toHaveLength(21)
  })

  it('keeps passwords and tokens out of everything it sends', async () => {
    // The page's own address holds secrets as well, in the query and behind the hash, because the
    // reporter adds the route by itself.
    window.history.replaceState(null, '', '/terminal-login?tu=till1&tp=secret#access_token=secret')
    const { logError } = await freshReporter()
    await logError({
      errorType: 'TEST',
      errorMessage: 'no reply from https://x.test/?token=secret',
      stackTrace: 'at https://x.test/terminal-login?tp=secret:3:1',
      context: { url: 'https://x.test/?code=secret&page=2', filename: '/a#/b?refresh_token=secret' },
      severity: 'critical',
    })
    expect(backend.calls.map(({ name }) => name)).toEqual(['log-error', 'send-critical-error-alert'])
    // Searches both requests as one text, so a secret in any field fails the test, also in one
    // that is added later.
    expect(JSON.stringify(backend.calls)).not.toMatch(/secret|till1/)
    expect(backend.calls[0]!.body).toMatchObject({
      user_email: 'lerato@shop.test',
      context: { failed_url: 'https://x.test/?code=&page=2', route: '/terminal-login?tu=&tp=' },
    })
  })

  it('reports again after a report that never got an answer', async () => {
    const { logError } = await freshReporter()
    backend.reply = () => new Promise(() => {})
    const hanging = logError({ errorType: 'TEST', errorMessage: 'first' })
    // The async variant lets promises run between timers, which the reporter needs to get from its
    // first await to its own time limit. Without such a limit within 20 seconds, the next line
    // would wait until the test itself times out.
    await vi.advanceTimersByTimeAsync(20_000)
    await hanging
    backend.reply = async () => ({})
    await logError({ errorType: 'TEST', errorMessage: 'second' })
    expect(backend.calls).toHaveLength(2)
  })

  it('raises a forbidden operation to critical', async () => {
    const { logBusinessError } = await freshReporter()
    const refusal = { message: 'new row violates row-level security policy' }
    // Asks for medium on purpose: the refusal in the message must outweigh what the caller chose.
    await logBusinessError('save_sale', refusal, { sale: 7 }, 'medium')
    expect(backend.calls[0]!.body).toMatchObject({
      error_message: '[save_sale] new row violates row-level security policy',
      severity: 'critical',
      context: { sale: 7, is_rls_failure: true, is_permission_failure: false },
    })
  })

  it('tells server errors from lost connections, and never reports its own requests', async () => {
    const replies: Record<string, () => Promise<Response>> = {
      '/rest/v1/sales': async () => new Response('', { status: 503, statusText: 'Busy' }),
      '/functions/v1/log-error': async () => new Response('', { status: 500 }),
      '/offline': () => Promise.reject(new TypeError('Failed to fetch')),
    }
    // Stubbed before the hooks are installed, so that they find this table of replies as `fetch`.
    vi.stubGlobal('fetch', (address: string) => replies[address]!())
    const { installGlobalErrorHooks } = await freshReporter()
    installGlobalErrorHooks()
    expect((await window.fetch('/rest/v1/sales')).status).toBe(503)
    // The caller has its answer already, while the report may still be on its way.
    await vi.waitFor(() => expect(backend.calls).toHaveLength(1))
    await window.fetch('/functions/v1/log-error')
    await expect(window.fetch('/offline')).rejects.toThrow('Failed to fetch')
    // One entry after three requests: neither the failed report nor the lost connection has added
    // another.
    expect(backend.calls.map(({ body }) => [body.error_type, body.error_message])).toEqual([
      ['SERVER_ERROR', 'HTTP 503 Busy'],
    ])
  })
})

// Names stay and only values go, so a log still shows which kind of link it was. A value ends at
// `&`, `#` or a space, which is why `a(b)%26c` goes as a whole. The last case keeps `barcode` and
// `stp`, which merely end in the secret names `code` and `tp`.
it.each([
  ['/pos?tu=a&tp=b&x=1', '/pos?tu=&tp=&x=1'],
  ['file:///app.html#/terminal-login?tp=a(b)%26c', 'file:///app.html#/terminal-login?tp='],
  ['https://till.test/join/v/c0ffee?x=1', 'https://till.test/join/v/?x=1'],
  ['https://till.test/count/c0ffee?pin=4711', 'https://till.test/count/?pin='],
  ['/auth?token_hash=ab12&type=signup', '/auth?token_hash=&type=signup'],
  ['/pos?barcode=6001&stp=1', '/pos?barcode=6001&stp=1'],
])('%s is logged as %s', (address, safe) => expect(safeAddress(address)).toBe(safe))

/**
 * Takes a function, so that a new render of the same element reads the current state of `broken`.
 */
function PriceList({ works }: { works: () => boolean }) {
  if (!works()) throw new Error('No price list')
  return <p>Till</p>
}

describe('a screen that crashes', () => {
  it('is reported, and comes back when it can', async () => {
    // `userEvent` waits on timers between its steps and would hang on faked ones.
    vi.useRealTimers()
    vi.spyOn(console, 'error').mockImplementation(() => {})
    let broken = true
    render(
      <ErrorBoundary>
        <PriceList works={() => !broken} />
      </ErrorBoundary>,
    )
    expect(screen.getByRole('alert')).toHaveTextContent('No price list')
    // The report may be there already or follow shortly. Until it does, the callback throws on the
    // missing entry and is tried again.
    expect(backend.calls[0]?.body ?? (await vi.waitFor(() => backend.calls[0]!.body))).toMatchObject({
      error_type: 'REACT_CRASH',
      severity: 'critical',
      context: { source: 'app' },
    })
    broken = false
    await userEvent.click(screen.getByRole('button', { name: 'Try Again' }))
    expect(screen.getByText('Till')).toBeVisible()
  })
})

it('repeats an insertion that an outside script broke, and shows the keys again afterwards', () => {
  const seen: string[][] = []
  const child = document.createElement('i')
  Object.assign(child, { __reactFiber$x: child })
  const parent = Object.create(document.createElement('div'), {
    appendChild: {
      writable: true,
      // Plays a script that has replaced the method and chokes on any visible key. `writable`
      // above lets it be replaced by assignment, which a property from a descriptor otherwise
      // refuses.
      value(node: Node) {
        seen.push(Object.keys(node))
        if (Object.keys(node).length)
          throw new TypeError('Converting circular structure to JSON: __reactFiber$')
        return node
      },
    },
  })
  hardenNodeMethod(parent, 'appendChild')
  expect(parent.appendChild(child)).toBe(child)
  // The first attempt saw the key and threw, the second saw none and went through.
  expect(seen).toEqual([['__reactFiber$x'], []])
  expect(Object.keys(child)).toEqual(['__reactFiber$x'])
})
