import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { type Row, saveRow, updateExpected } from '@/core/writes'
import { timeDocumentNumber } from '@/shared/ids'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

/** An order that a branch brings to its customer with a driver of its own. */
export type DeliveryOrder = Row<'delivery_orders'>

/** What follows on what. From any other status an order goes nowhere. */
const NEXT: Record<string, readonly string[]> = {
  pending: ['accepted', 'rejected'],
  accepted: ['preparing'],
  preparing: ['ready'],
  ready: ['dispatched'],
  dispatched: ['delivered'],
}

export const nextStatuses = (status: string): readonly string[] => NEXT[status] ?? []

/** What the list can be narrowed to. Cancelled orders stand among all of them. */
export const SHOWN_STATUSES = [...Object.keys(NEXT), 'delivered', 'rejected']

/** After a busy evening, the one that nobody has brought yet is older than these. */
const MOST = 100

/** The newest orders of a branch, or of its company, and all that are under way. */
export async function readDeliveryOrders({ tenantId, branchId }: PartialPlace) {
  const newest = () => {
    const query = backendClient
      .from('delivery_orders')
      .select('*, branches(name)')
      .order('created_at', { ascending: false })
    return branchId ? query.eq('branch_id', branchId) : query.eq('tenant_id', tenantId ?? '')
  }
  const [{ data: latest }, { data: open }] = await Promise.all([
    newest().limit(MOST).throwOnError(),
    newest().in('status', Object.keys(NEXT)).throwOnError(),
  ])
  const known = new Set(latest.map(({ id }) => id))
  return [...latest, ...open.filter(({ id }) => !known.has(id))]
}

export type ListedDelivery = Awaited<ReturnType<typeof readDeliveryOrders>>[number]

export const deliveryOrderSchema = z.object({
  customer_name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
  customer_phone: z.string(),
  delivery_address: z.string().check(z.trim(), z.minLength(1, 'Enter an address')),
  delivery_notes: z.string(),
  driver_name: z.string(),
  driver_phone: z.string(),
})

export const createDeliveryOrder = ({ tenantId, branchId }: PartialPlace) => {
  if (!tenantId || !branchId) throw new Error('No branch selected')
  const fixed = { tenant_id: tenantId, branch_id: branchId, order_number: timeDocumentNumber('DEL') }
  return (change: RecordChange<z.output<typeof deliveryOrderSchema>>) =>
    saveRow('delivery_orders', fixed)(change)
}

/** Somebody else may have been faster: it counts only while the order is as the user saw it. */
export function setDeliveryOrderStatus(
  { id, status: seen, delivery_notes }: Pick<DeliveryOrder, 'id' | 'status' | 'delivery_notes'>,
  status: string,
  reason?: string,
): Promise<DeliveryOrder> {
  const now = new Date().toISOString()
  return updateExpected(
    'delivery_orders',
    id,
    { status: seen },
    {
      status,
      ...(status === 'dispatched' && { dispatched_at: now }),
      ...(status === 'delivered' && { delivered_at: now }),
      ...(reason && {
        delivery_notes: [delivery_notes, `Rejected: ${reason}`].filter(Boolean).join('\n'),
      }),
    },
  )
}
