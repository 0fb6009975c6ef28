/*
 * Runs the portal provider against tables held in memory and reads its context value through a
 * small probe component. A test sets rows and browser storage, opens the provider, lets its
 * queries settle and then looks at `portal`. Closing and opening again stands for a reload:
 * storage outlasts it, while a new QueryClient starts without cached replies. The two tests
 * outside the groups call the storage and theme functions directly and render nothing.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, render, screen } from '@testing-library/react'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { type PortalContextValue, PortalProvider, usePortalContext } from './PortalProvider'
import { type PortalScope, storedScope, storeScope } from './portalScope'
import { applyTenantTheme, clearTenantTheme, type TenantTheme } from './tenantTheme'

type Row = Record<string, unknown>
/**
 * Hoisted because `vi.mock` factories are lifted above the imports and need it there. They read
 * its fields at each call, so a test may replace a whole table between two steps.
 */
const backend = vi.hoisted(() => ({
  tables: {} as Record<string, Row[]>,
  user: null as { id: string } | null,
}))

vi.mock('../session/AuthProvider', () => ({ useAuth: () => ({ user: backend.user }) }))
vi.mock('../backendClient', () => {
  // Each step gives a new query over fewer rows. `select` and `order` change nothing, so rows must
  // already hold their joined tables, and their order in the array is the order of the reply.
  function query(rows: Row[]) {
    return {
      select: () => query(rows),
      eq: (column: string, value: unknown) => query(rows.filter((row) => row[column] === value)),
      order: () => query(rows),
      limit: (count: number) => query(rows.slice(0, count)),
      maybeSingle: async () => ({ data: rows[0] ?? null, error: null }),
      // biome-ignore lint/suspicious/noThenProperty: the client's queries are awaited themselves
      then: (done: (reply: unknown) => void) => done({ data: rows, error: null }),
    }
  }
  // A table that a test doesn't set up reads as empty and doesn't fail.
  return { backendClient: { from: (table: string) => query(backend.tables[table] ?? []) } }
})

/**
 * Holds the value of the latest render. Take functions from it afresh after each `act`, for an
 * older value may belong to an earlier scope.
 */
let portal: PortalContextValue
function Scope() {
  portal = usePortalContext()
  return <output>{portal.context.branchName ?? portal.context.tenantName ?? portal.context.type}</output>
}

async function open(stored?: PortalScope) {
  if (stored) storeScope(stored)
  const { unmount } = render(
    <QueryClientProvider client={new QueryClient()}>
      <PortalProvider>
        <Scope />
      </PortalProvider>
    </QueryClientProvider>,
  )
  // Lets the stubbed replies and the renders that follow them finish, or the tests would look at a
  // half-loaded scope.
  await act(async () => {})
  return unmount
}

const COMPANY = { type: 'customer', tenantId: 'c1', tenantName: 'Karoo Grill' } as const
const HARBOUR = { ...COMPANY, type: 'branch', branchId: 'b1', branchName: 'Harbour' } as const

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  backend.user = { id: 'u1' }
  // Built anew for each test, since several of them pop, push or replace rows.
  backend.tables = {
    user_roles: [{ user_id: 'u1', role: 'branch_manager' }],
    user_assignments: [
      { user_id: 'u1', customers: { id: 'c1', name: 'Karoo Grill' }, branches: null },
      { user_id: 'u1', branches: { id: 'b1', name: 'Harbour', customer_id: 'c1', customers: null } },
    ],
    customers: [
      { id: 'c1', name: 'Karoo Grill', is_demo: false, demo_tenant_id: 'c9' },
      { id: 'c9', name: 'Karoo Grill (Demo)', is_demo: true, demo_tenant_id: 'c1' },
    ],
    branches: [
      { id: 'b1', name: 'Harbour', customer_id: 'c1', is_active: true },
      {
        id: 'b9',
        name: 'Training',
        customer_id: 'c9',
        is_active: true,
        customers: { name: 'Karoo Grill (Demo)' },
      },
    ],
  }
})

describe('where a user works', () => {
  it('is their first branch, whatever was left in the browser', async () => {
    await open({ type: 'customer', tenantId: 'other', tenantName: 'Somebody else' })
    // The company's assignment comes first in the table, yet the branch wins. Its joined
    // `customers` is null, hence the substitute name, although c1 has a name in its own table.
    expect(portal.context).toEqual({ ...HARBOUR, tenantName: 'My Organisation' })
    expect(portal.isGlobalAdmin).toBe(false)
    // Under other names, every browser would forget where its operator works.
    const { tenantId: customerId, tenantName: customerName, ...scope } = portal.context
    expect(JSON.parse(localStorage.getItem('portal_context')!)).toEqual({
      ...scope,
      customerId,
      customerName,
    })
  })

  it('is their company without a branch, and what they chose last for an operator', async () => {
    // Takes away the branch's assignment, so only the one to the company is left.
    backend.tables.user_assignments!.pop()
    await open()
    expect(portal.context).toEqual(COMPANY)
    backend.tables.user_roles = [{ user_id: 'u1', role: 'super_admin' }]
    await open({ type: 'customer', tenantId: 'other' })
    expect(portal).toMatchObject({ context: { tenantId: 'other' }, isGlobalAdmin: true })
  })

  it('is nowhere without an assignment, also where they worked before, until they have one', async () => {
    const { user_assignments } = backend.tables
    backend.tables.user_assignments = []
    // The note names u1 himself, so it is the missing assignment that leads nowhere, and not a
    // scope left by somebody else.
    localStorage.setItem('portal_context_user', 'u1')
    const close = await open(COMPANY)
    const nowhere = { context: { type: 'global' }, isOwnContext: false, problem: 'nowhere' }
    expect(portal).toMatchObject(nowhere)
    close()
    await open()
    expect(portal).toMatchObject(nowhere)
    backend.tables.user_assignments = user_assignments!
    await act(() => portal.chooseAgain())
    expect(portal).toMatchObject({ context: { branchId: 'b1' }, isOwnContext: true, problem: null })
  })

  it('is for an operator not what the last person left in the browser, and in each tab what he chose there', async () => {
    backend.tables.user_roles = [{ user_id: 'u1', role: 'super_admin' }]
    // The stored company is now noted as u2's while u1 is signed in, so even an operator doesn't
    // take it over.
    localStorage.setItem('portal_context_user', 'u2')
    const close = await open(COMPANY)
    expect(portal).toMatchObject({ context: { type: 'global' }, isOwnContext: true })
    act(() => portal.setContext(HARBOUR))
    close()
    // By another tab.
    localStorage.setItem('portal_context', '{"type":"customer","customerId":"other"}')
    // Session storage still holds the branch chosen in this tab and is asked before local storage,
    // so the other tab's company doesn't show.
    await open()
    expect(portal).toMatchObject({ isDemoMode: false, context: { branchId: 'b1' } })
  })

  it('is the whole platform when the note of it is damaged', async () => {
    backend.user = null
    // Cut off in the middle, this makes `JSON.parse` throw, and `storedScope` answers with the
    // global scope. With nobody signed in, no assignment replaces it.
    localStorage.setItem('portal_context', '{"type":')
    await open()
    expect(screen.getByRole('status')).toHaveTextContent('global')
    expect(portal.isGlobalAdmin).toBe(false)
  })
})

it('leaves the tab around a frame where it is', async () => {
  storeScope(COMPANY)
  // `store` writes only where `self` and `top` are the same object. With another `self` the page
  // passes for a frame, and the branch is not written over the company.
  const self = vi.spyOn(window, 'self', 'get').mockReturnValue({} as typeof window)
  storeScope(HARBOUR)
  self.mockRestore()
  expect(storedScope()).toMatchObject(COMPANY)
})

describe('demo mode', () => {
  // Row c1 points to c9, whose first active branch is b9, "Training".
  const training = { isDemoMode: true, context: { tenantId: 'c9', branchName: 'Training' } }

  it.each([
    ['branch', HARBOUR],
    ['company', COMPANY],
  ])('leads back to the %s that it was entered from', async (_, scope) => {
    backend.tables.user_roles = [{ user_id: 'u1', role: 'super_admin' }]
    await open(scope)
    await act(() => portal.setIsDemoMode(true))
    expect(portal).toMatchObject(training)
    await act(() => portal.setIsDemoMode(false))
    expect(portal).toMatchObject({ isDemoMode: false, context: scope })
  })

  // Both begin with the company stored, but the manager comes back to his assigned branch b1 and
  // the operator to c1, the demonstration's home.
  it.each([
    ['where he works', 'branch_manager', { branchId: 'b1' }],
    ['the company, for an operator', 'super_admin', COMPANY],
  ])('goes on after a reload, and then leads back to %s', async (_, role, home) => {
    backend.tables.user_roles = [{ user_id: 'u1', role }]
    const close = await open(COMPANY)
    await act(() => portal.setIsDemoMode(true))
    close()
    await open()
    expect(portal).toMatchObject(training)
    await act(() => portal.setIsDemoMode(false))
    expect(portal).toMatchObject({ isDemoMode: false, context: home })
  })

  it('is on in a demonstration and nowhere else, whichever way one came', async () => {
    await open(HARBOUR)
    await act(() => portal.setIsDemoMode(true))
    // Demo mode follows the scope: choosing an ordinary branch ends it without the switch, and
    // choosing c9, whose row has `is_demo` set, begins it.
    await act(async () => portal.setContext(HARBOUR))
    expect(portal).toMatchObject({ isDemoMode: false, context: HARBOUR })
    await act(async () => portal.setContext({ type: 'customer', tenantId: 'c9' }))
    expect(portal.isDemoMode).toBe(true)
  })

  it('goes on in the new demonstration when somebody else has begun it anew', async () => {
    await open(HARBOUR)
    await act(() => portal.setIsDemoMode(true))
    // Row c9 is gone, so a search by the old demonstration's id finds nothing; only c1 still leads
    // on, now to c10.
    backend.tables.customers = [
      { id: 'c1', name: 'Karoo Grill', is_demo: false, demo_tenant_id: 'c10' },
      { id: 'c10', name: 'Karoo Grill (Demo)', is_demo: true, demo_tenant_id: 'c1' },
    ]
    backend.tables.branches!.push({ id: 'b10', name: 'New', customer_id: 'c10', is_active: true })
    await act(() => portal.refreshDemoStatus())
    expect(portal).toMatchObject({ isDemoMode: true, context: { tenantId: 'c10', branchName: 'New' } })
    await act(() => portal.setIsDemoMode(false))
    expect(portal).toMatchObject({ isDemoMode: false, context: { branchId: 'b1' } })
  })

  it('ends where the demonstration is gone', async () => {
    // As if a reload had left demo mode on. With `demo_tenant_id` null, `findDemonstration`
    // returns null before it asks for branches.
    localStorage.setItem('portal_demo_mode', 'true')
    backend.tables.customers = [{ id: 'c1', is_demo: false, demo_tenant_id: null }]
    await open(HARBOUR)
    expect(portal).toMatchObject({ isDemoMode: false })
    // The stored flag must fall too, or the next opening would start from demo mode again.
    expect(localStorage.getItem('portal_demo_mode')).toBe('false')
  })
})

it('paints what the company has set, and leaves the rest to the style sheet', () => {
  const { style, classList } = document.documentElement
  applyTenantTheme({ primary_hsl: '25 95% 53%', background_hsl: '222 47% 7%' } as TenantTheme)
  expect(style.getPropertyValue('--ring')).toBe('25 95% 53%')
  // An empty string means that no inline value is set, so the style sheet's own card colour holds.
  expect(style.getPropertyValue('--card')).toBe('')
  expect(classList).toContain('dark')
  clearTenantTheme()
  // Counts the inline properties, so a single variable left behind by clearing would show here.
  expect(style).toHaveLength(0)
  expect(classList).not.toContain('dark')
})
