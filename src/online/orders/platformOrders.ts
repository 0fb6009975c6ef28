/*
 * Reads the orders that came through delivery platforms and holds the tables that say what their
 * statuses mean. SHOWN turns a filter into the statuses to fetch, STATUSES into words, STEPS into
 * the moves on offer. A new status has to be entered in each table that should know it.
 */
import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'

/**
 * Used for the filter and for isActive, so that list and count agree.
 */
const ACTIVE = ['received', 'accepted', 'preparing', 'ready']

/** What a list of the orders is narrowed to. */
export const SHOWN = {
  active: ACTIVE,
  all: null,
  completed: ['completed', 'picked_up', 'cancelled', 'denied'],
} as const
export type Shown = keyof typeof SHOWN

/**
 * Counts orders; their item lines do not use it up.
 */
const MOST = 50

/** The newest of a branch, or of a whole company. */
export async function readPlatformOrders({ tenantId, branchId }: PartialPlace, shown: Shown) {
  const query = backendClient
    .from('platform_orders')
    .select('*, platform_order_items(id, name, quantity, unit_price), branches!inner(name)')
    .order('created_at', { ascending: false })
    .order('position', { referencedTable: 'platform_order_items' })
    .limit(MOST)
  // A company is matched through its branches. This relies on the inner join above: with a plain
  // one, orders of other companies would stay, merely without their branch.
  const here = branchId ? query.eq('branch_id', branchId) : query.eq('branches.customer_id', tenantId ?? '')
  const statuses = SHOWN[shown]
  // For "all" the statuses are null and no condition is added.
  const { data } = await (statuses ? here.in('status', statuses) : here).throwOnError()
  return data
}

export type PlatformOrder = Awaited<ReturnType<typeof readPlatformOrders>>[number]

/**
 * Unknown statuses are not active.
 */
export const isActive = ({ status }: Pick<PlatformOrder, 'status'>) => ACTIVE.includes(status)

const STATUSES: Record<string, string> = {
  received: 'New Order',
  accepted: 'Accepted',
  preparing: 'Preparing',
  ready: 'Ready',
  picked_up: 'Picked Up',
  completed: 'Completed',
  cancelled: 'Cancelled',
  denied: 'Denied',
}

/**
 * An unknown status reads "New Order", though stepsOf offers nothing for it.
 */
export const statusLabel = (status: string) => STATUSES[status] ?? STATUSES.received!

export type Step = 'accept' | 'deny' | 'preparing' | 'ready' | 'complete'

/** What can be done with an order, the likeliest last. From any other status it goes nowhere. */
const STEPS: Record<string, readonly { step: Step; label: string }[]> = {
  received: [
    { step: 'deny', label: 'Deny' },
    { step: 'accept', label: 'Accept' },
  ],
  accepted: [{ step: 'preparing', label: 'Start Preparing' }],
  preparing: [{ step: 'ready', label: 'Ready for Pickup' }],
  ready: [{ step: 'complete', label: 'Complete' }],
}

export const stepsOf = (status: string) => STEPS[status] ?? []
