import { act, fireEvent, render, screen } from '@testing-library/react'
import { type ReactNode, useState } from 'react'
import { beforeEach, expect, it, vi } from 'vitest'
import { HeadOfficeTabRouter } from '@/backoffice/headoffice/HeadOfficeTabRouter'
import { StoreTabRouter } from '@/backoffice/store/StoreTabRouter'
import { renderAdminTab } from '@/platform-admin/console/renderAdminTab'
import type { OfficeTab, TabPlace } from './officePage'
import { findTab, OFFICE_TABS } from './officeTabs'

const options = vi.hoisted(() => ({ on: [] as string[] }))
vi.mock('@/device/options/useCompanyOptions', () => ({
  useCompanyOptions: () => ({ isEnabled: (key: string) => options.on.includes(key) }),
}))
const scope = vi.hoisted(() => ({ type: 'customer' }))
vi.mock('@/core/portal/PortalProvider', () => ({ usePortalContext: () => ({ context: scope }) }))
vi.mock('@/core/backendClient', () => ({ backendClient: {} }))
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))

const hidden = vi.hoisted(() => ({ keys: [] as string[] }))
vi.mock('../navigation/useModuleVisibility', () => ({
  useModuleVisibility: () => ({
    isVisibleHere: (key: string) => !hidden.keys.includes(key),
    isLoading: false,
  }),
}))

const rights = vi.hoisted(() => ({ held: true }))
vi.mock('../permissions/usePermissions', () => ({
  usePermission: () => ({ hasPermission: rights.held, isLoading: false }),
}))

const openTab = vi.fn()
const at = (tab: string, more: Partial<TabPlace> = {}): TabPlace => ({
  tab,
  query: new URLSearchParams(),
  openTab,
  ...more,
})

/** Gives the tab another page for the length of one test. */
function put(portal: 'branch' | 'customer' | 'admin', key: string, load: OfficeTab['load']): OfficeTab {
  const tab = findTab(portal, key)!
  replaced.push([tab, tab.load])
  return Object.assign(tab, { load })
}
const replaced: [OfficeTab, OfficeTab['load']][] = []

const show = async (page: ReactNode) => {
  render(page)
  await act(async () => {})
}

beforeEach(() => {
  for (const [tab, load] of replaced.splice(0)) Object.assign(tab, { load })
  options.on = []
  scope.type = 'customer'
  rights.held = true
  hidden.keys = []
  openTab.mockClear()
})

const Told = (props: object) => <output>{JSON.stringify(props)}</output>
const load = async () => ({ default: Told })

function Counting({ section }: { section?: string }) {
  const [count, setCount] = useState(0)
  return (
    <button type="button" onClick={() => setCount(count + 1)}>
      {`${section} ${count}`}
    </button>
  )
}

it('knows each key of a portal once', () => {
  for (const portal of ['branch', 'customer', 'admin'] as const) {
    const keys = OFFICE_TABS.filter(({ portals }) => portals.includes(portal)).map(({ key }) => key)
    expect(new Set(keys).size).toBe(keys.length)
  }
})

it('shows a page of the store with what it needs, and nothing of it without a branch', async () => {
  const printers = put('branch', 'printers', load)
  await show(<StoreTabRouter tab={printers} place={at('printers', { branchId: 'b1' })} />)
  expect(screen.getByRole('status')).toHaveTextContent('{"branchId":"b1"}')
  const { container } = render(<StoreTabRouter tab={printers} place={at('printers')} />)
  expect(container).toBeEmptyDOMElement()
})

it('closes a page whose feature the company does not have', async () => {
  const dealer = put('branch', 'fc-stock', load)
  await show(<StoreTabRouter tab={dealer} place={at('fc-stock', { branchId: 'b1' })} />)
  expect(screen.getByRole('heading')).toHaveTextContent('Module not enabled')
  options.on = ['compliance.firearms']
  await show(<StoreTabRouter tab={dealer} place={at('fc-stock', { branchId: 'b1' })} />)
  expect(screen.getByRole('status')).toBeVisible()
})

it('opens no hidden page by its address either', async () => {
  hidden.keys = ['printers']
  const printers = put('branch', 'printers', load)
  await show(<StoreTabRouter tab={printers} place={at('printers', { branchId: 'b1' })} />)
  expect(screen.getByRole('heading')).toHaveTextContent('This page is hidden here')
})

it('shows a page to whoever holds its right', async () => {
  const review = put('branch', 'offline-pos-review', load)
  rights.held = false
  await show(<StoreTabRouter tab={review} place={at('offline-pos-review')} />)
  expect(screen.getByRole('heading')).toHaveTextContent('Access denied')
  expect(screen.queryByRole('status')).toBeNull()
})

it('names what head office does not have, and leads back', async () => {
  await show(<HeadOfficeTabRouter place={at('cashup')} />)
  expect(screen.getByText(/The requested tab “cashup” isn't available/)).toBeVisible()
  fireEvent.click(screen.getByRole('button', { name: 'Back to Command Center' }))
  expect(openTab).toHaveBeenCalledWith('overview')
})

it('shows the franchisees to head office alone', async () => {
  put('customer', 'franchisees', load)
  await show(<HeadOfficeTabRouter place={at('franchisees')} />)
  expect(screen.getByRole('status')).toBeVisible()
  scope.type = 'franchisee'
  await show(<HeadOfficeTabRouter place={at('franchisees')} />)
  expect(screen.getByText(/“franchisees” isn't available/)).toBeVisible()
})

it('keeps a page open while the user goes from one of its keys to the next, but not to another company', async () => {
  const loadCounting = async () => ({ default: Counting })
  put('admin', 'patron-app-management', loadCounting)
  put('admin', 'patron-app-rollout', loadCounting)

  const { rerender } = render(renderAdminTab(at('patron-app-management')))
  fireEvent.click(await screen.findByRole('button', { name: 'overview 0' }))
  rerender(renderAdminTab(at('patron-app-rollout')))
  expect(screen.getByRole('button')).toHaveTextContent('rollout 1')
  rerender(renderAdminTab(at('patron-app-rollout', { tenantId: 't2' })))
  expect(screen.getByRole('button')).toHaveTextContent('rollout 0')
})

it.each([
  ['offline-pos-review', 'Offline POS Review restricted', 'support'],
  ['patron-app-orders', 'Patron app restricted', 'analytics'],
  ['Admin-Hub', 'Dashboard view unavailable', 'analytics'],
])('refuses %s in the console, and leads on', async (key, title, next) => {
  if (findTab('admin', key)) put('admin', key, load)
  rights.held = false
  await show(renderAdminTab(at(key)))
  expect(screen.getByRole('heading')).toHaveTextContent(title)
  expect(screen.queryByRole('status')).toBeNull()
  fireEvent.click(screen.getByRole('button'))
  expect(openTab).toHaveBeenCalledWith(next)
})
