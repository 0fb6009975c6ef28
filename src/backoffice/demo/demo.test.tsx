import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { BrowserRouter } from 'react-router'
import { beforeEach, expect, it, vi } from 'vitest'
import { storeScope } from '@/core/portal/portalScope'
import type { Rights } from '@/frame/permissions/rightsWatch'
import { DemoModeSwitch } from './DemoModeSwitch'
import DemoSystemPanel from './DemoSystemPanel'
import { DemoTour } from './DemoTour'
import { TOUR_PENDING } from './demonstrations'
import { placeCard } from './tour'

const ask = vi.hoisted(() => vi.fn())
vi.mock('@/core/serverFunctions', async (original) => ({
  ...(await original<object>()),
  callServerFunction: ask,
}))
const { ServerFunctionError } = await import('@/core/serverFunctions')
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'u1' } }) }))
vi.mock('@/core/backendClient', () => ({ backendClient: {} }))
const portal = vi.hoisted(() => ({
  context: { type: 'customer', tenantId: 'c1' },
  isDemoMode: false,
  refreshDemoStatus: vi.fn(async () => {}),
  setIsDemoMode: vi.fn(),
}))
vi.mock('@/core/portal/PortalProvider', () => ({ usePortalContext: () => portal }))
const toasts = vi.hoisted(() => ({ success: vi.fn(), warning: vi.fn(), error: vi.fn() }))
vi.mock('@/ui/layers/toast', () => ({ notify: toasts }))

let markWhenSwitching: string | null
beforeEach(() => {
  vi.clearAllMocks()
  ask.mockReset()
  sessionStorage.clear()
  markWhenSwitching = null
  portal.setIsDemoMode.mockImplementation(async () => {
    markWhenSwitching = sessionStorage.getItem(TOUR_PENDING)
  })
  const client = new QueryClient({ defaultOptions: { queries: { staleTime: Number.POSITIVE_INFINITY } } })
  client.setQueryData(['demonstration', 'c1'], null)
  const rights = { role: 'customer_admin', assignments: [{ customer_id: 'c1', branch_id: null }], grants: [] }
  client.setQueryData<Rights>(['own-rights', 'u1'], rights)
  render(
    <QueryClientProvider client={client}>
      <DemoSystemPanel />
    </QueryClientProvider>,
    { wrapper: BrowserRouter },
  )
})

const create = () => fireEvent.click(screen.getByRole('button', { name: /^Create Demo/ }))

it('repeats one run until all is there, and leads into it with the tour', async () => {
  ask.mockRejectedValueOnce(new ServerFunctionError('No answer', 'connection', null, {}))
  ask.mockResolvedValueOnce({ ok: true, done: false })
  ask.mockResolvedValueOnce({ ok: true, done: true, readiness: { passed: false, checks: [] } })
  create()
  expect(await screen.findByText('Setting up demo branches & terminals...')).toBeVisible()
  await waitFor(() => expect(portal.setIsDemoMode).toHaveBeenCalledWith(true))
  const runs = ask.mock.calls.map(([, body]) => body.run)
  expect([runs.length, new Set(runs).size]).toEqual([3, 1])
  expect(toasts.warning).toHaveBeenCalledWith('Demo created with some issues. Our team has been notified.')
  expect(markWhenSwitching).toBe('true')
})

it('says what went wrong and where, and stays', async () => {
  ask.mockRejectedValue(new ServerFunctionError('No room', 'refused', 200, { phase: 'stock' }))
  create()
  await waitFor(() =>
    expect(toasts.error).toHaveBeenCalledWith('Failed to create demo (phase: stock): No room'),
  )
  expect(portal.setIsDemoMode).not.toHaveBeenCalled()
})

function pressSwitch() {
  const client = new QueryClient({ defaultOptions: { queries: { staleTime: Number.POSITIVE_INFINITY } } })
  client.setQueryData(['demonstration', 'c1'], { homeId: 'c1', id: 'c9' })
  render(
    <QueryClientProvider client={client}>
      <DemoModeSwitch />
    </QueryClientProvider>,
    { wrapper: BrowserRouter },
  )
  fireEvent.click(screen.getByRole('switch', { name: 'Demo mode' }))
}

it.each([
  ['checklists', 'overview'],
  ['reports', 'reports'],
])('leads from the demonstration’s %s to the head office’s %s', async (tab, shown) => {
  portal.isDemoMode = true
  portal.setIsDemoMode.mockImplementation(async () => storeScope({ type: 'customer', tenantId: 'c1' }))
  window.history.replaceState(null, '', `/dashboard?tab=${tab}`)
  pressSwitch()
  await waitFor(() => expect(toasts.success).toHaveBeenCalled())
  expect(window.location.search).toBe(`?tab=${shown}`)
  portal.isDemoMode = false
})

it('says that it leads nowhere once somebody else has deleted the demonstration', async () => {
  pressSwitch()
  await waitFor(() => expect(toasts.error).toHaveBeenCalled())
  expect(toasts.success).not.toHaveBeenCalled()
  expect(portal.refreshDemoStatus).toHaveBeenCalled()
})

it('shows the tour once, and leaves out what the page lacks', async () => {
  sessionStorage.setItem(TOUR_PENDING, 'true')
  for (const name of ['demo-banner', 'demo-toggle']) {
    const target = document.createElement('div')
    target.dataset.tour = name
    target.scrollIntoView = () => {}
    target.getBoundingClientRect = () => ({ top: 10, left: 10, width: 100, height: 40 }) as DOMRect
    document.body.append(target)
  }
  const { unmount } = render(<DemoTour />)
  expect(await screen.findByRole('dialog', { name: 'Welcome to Your Demo!' })).toBeVisible()
  fireEvent.click(screen.getByRole('button', { name: 'Next' }))
  expect(await screen.findByText('4/5')).toBeVisible()
  fireEvent.click(screen.getByRole('button', { name: 'Next' }))
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  unmount()

  sessionStorage.setItem(TOUR_PENDING, 'true')
  render(<DemoTour />)
  await act(() => new Promise((resolve) => setTimeout(resolve, 1000)))
  expect(screen.queryByRole('dialog')).toBeNull()
})

it.each([
  ['below', 'bottom', { top: 10, left: 500, width: 100, height: 40 }, { top: 62, left: 390 }],
  [
    'within the window at its lower right',
    'bottom',
    { top: 740, left: 1300, width: 60, height: 20 },
    { top: 548, left: 1026 },
  ],
  [
    'within the window at its upper left',
    'top',
    { top: 0, left: 0, width: 20, height: 20 },
    { top: 8, left: 8 },
  ],
] as const)('places the card %s', (_, position, box, place) => {
  expect(placeCard(box, position, { innerWidth: 1366, innerHeight: 768 })).toEqual(place)
})
