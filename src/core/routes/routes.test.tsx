/*
 * Draws the real route table in a memory router and watches where each address ends, and what lies
 * behind it in the history. The runtime is switched through a shared flag, and nobody is signed
 * in, so guarded pages lead to the sign-in. What makes a device a till or a customer screen is
 * read from localStorage, which the tests fill and clear themselves.
 */
import { render, screen } from '@testing-library/react'
import { createMemoryRouter, RouterProvider } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AppRoutes } from './AppRoutes'

const runtime = vi.hoisted(() => ({ inShell: false }))
// Most pages that it leads to are real, and ask for more.
vi.mock('../shell/platform', async (original) => ({
  ...(await original<object>()),
  isDesktop: () => runtime.inShell,
  // A getter, because the flag changes between tests: a plain property would keep the value it had
  // when the mock was made.
  get isShellRuntime() {
    return runtime.inShell
  },
}))
// The whole kiosk takes a busy machine longer than anybody waits.
vi.mock('@/customer-screens/kiosk/KioskRoute', () => ({ default: () => 'at /kiosk' }))
vi.mock('@/customer-screens/lookup/LookupRoute', () => ({ default: () => 'at /lookup' }))
vi.mock('../session/AuthProvider', () => ({ useAuth: () => ({ user: null, loading: false }) }))

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
afterEach(() => void vi.restoreAllMocks())

it.each([
  ['a browser', '/', '/'],
  ['a browser', '/dashboard?tab=sales', '/auth'],
  ['a browser', '/nowhere', '/nowhere'],
  ['a browser', '/C:/Tillora/index.html', '/terminal-login'],
  ['a shell', '/', '/terminal-login'],
  ['a shell', '/dashboard', '/terminal-login'],
  ['a shell', '/onboarding', '/terminal-login'],
  ['a shell', '/download/foo', '/download/foo'],
  ['a shell', '/nowhere', '/terminal-login'],
])(
  'in %s, %s leads to %s, without a way back to a page that only leads on',
  async (where, path, expected) => {
    runtime.inShell = where === 'a shell'
    // The router starts at the last entry, with /install behind it. A redirect that replaces turns
    // /install, /dashboard into /install, /auth, so one step back reaches /install; one that
    // pushed would leave /dashboard in between, which leads on again.
    const router = createMemoryRouter([{ path: '*', element: <AppRoutes /> }], {
      initialEntries: ['/install', path],
    })
    render(<RouterProvider router={router} />)
    await vi.waitFor(() => expect(router.state.location.pathname).toBe(expected))
    await router.navigate(-1)
    expect(router.state.location.pathname).toBe('/install')
  },
)

it('leads a till from the bare address to its own sign-in', async () => {
  runtime.inShell = false
  localStorage.setItem('terminal_locked_credentials', '{}')
  const router = createMemoryRouter([{ path: '*', element: <AppRoutes /> }])
  render(<RouterProvider router={router} />)
  await vi.waitFor(() => expect(router.state.location.pathname).toBe('/terminal-login'))
  localStorage.clear()
})

it.each([
  ['/kiosk', 'kiosk'],
  ['/lookup', 'lookup'],
])('leads from everywhere to %s while customers use it, also back', async (workplace, kind) => {
  runtime.inShell = false
  const session = { terminal_id: 't1', branch_id: 'b1', kind }
  const router = createMemoryRouter([{ path: '*', element: <AppRoutes /> }], {
    initialEntries: ['/dashboard', '/install'],
  })
  render(<RouterProvider router={router} />)
  // Stored only after the first drawing, as when a device becomes a customer screen while a page
  // is open: the next move has to notice it.
  localStorage.setItem('terminal_session', JSON.stringify(session))
  for (const leave of [
    () => router.navigate('/terminal-login?force=1'),
    () => router.navigate('/pos'),
    () => router.navigate(-1),
    () => router.navigate('/dashboard?tab=sales'),
  ]) {
    await leave()
    // The address alone is not enough, since nothing is drawn while the way leads back. Going back
    // lands on /pos from the step before, which must lead on as well.
    await vi.waitFor(() => {
      expect(router.state.location.pathname).toBe(workplace)
      expect(screen.getByText(`at ${workplace}`)).toBeVisible()
    })
  }
  localStorage.clear()
  // With the session gone the same router lets go again, for the workplace is looked up at each
  // drawing.
  await router.navigate('/install')
  expect(router.state.location.pathname).toBe('/install')
})

it('reads what to download from the address, and tells an unknown file from an unknown page', async () => {
  runtime.inShell = false
  const router = createMemoryRouter([{ path: '*', element: <AppRoutes /> }], {
    initialEntries: ['/download/foo'],
  })
  render(<RouterProvider router={router} />)
  // The page comes on demand, and a busy machine takes its time.
  expect(await screen.findByText(/Unknown download: "foo"/, {}, { timeout: 4000 })).toBeVisible()
})
