import { packCost } from '@/catalogue/recipes/recipeCosts'
import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { insertWithLines, updateExpected } from '@/core/writes'
import { timeDocumentNumber } from '@/shared/ids'
import { multiplyMoney } from '@/shared/money'
import { STANDARD_VAT_RATE } from '@/shared/prices'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

const COLUMNS =
  'id, po_number, order_date, expected_delivery_date, total_amount, status, created_at, updated_at, creator:profiles!created_by(full_name), supplier:fin_suppliers(name)' as const

/** Orders that nothing more is expected of. */
export const CLOSED_STATUSES = ['received', 'cancelled']

export const activeOrdersOf = (tenantId: string) => () =>
  backendClient
    .from('purchase_orders')
    .select(COLUMNS)
    .eq('tenant_id', tenantId)
    .not('status', 'in', `(${CLOSED_STATUSES})`)

export const countActiveOrders = (tenantId: string) => ({
  queryKey: ['purchase_orders', tenantId, 'active-count'],
  async queryFn() {
    const { count } = await backendClient
      .from('purchase_orders')
      .select('id', { count: 'exact', head: true })
      .eq('tenant_id', tenantId)
      .not('status', 'in', `(${CLOSED_STATUSES})`)
      .throwOnError()
    return count ?? 0
  },
})

export const closedOrdersOf =
  ({ tenantId, branchId }: PartialPlace) =>
  () => {
    const query = backendClient
      .from('purchase_orders')
      .select(COLUMNS)
      .eq('tenant_id', tenantId ?? '')
      .in('status', CLOSED_STATUSES)
    return branchId ? query.eq('branch_id', branchId) : query
  }

export interface StatusStep {
  to: string
  label: string
  /** What it is asked about first. */
  consequence?: string
}

/** What becomes of an order, by its status. Vouchers move it on by themselves. */
export const STEPS: Record<string, StatusStep[]> = {
  draft: [
    { to: 'sent', label: 'Mark as sent' },
    { to: 'cancelled', label: 'Cancel order', consequence: 'Nothing more is expected of it.' },
  ],
  sent: [{ to: 'approved', label: 'Approve' }],
}
STEPS.approved = STEPS.partially_received = [
  {
    to: 'received',
    label: 'Mark Received',
    consequence:
      'This closes the order and books no goods. What has arrived comes into stock with an Easy GRV against this order, which closes it by itself.',
  },
]

/** Only from the status that the user saw: somebody else may have cancelled the order meanwhile. */
export const setOrderStatus = (id: string, from: string, to: string, userId: string | undefined) =>
  updateExpected(
    'purchase_orders',
    id,
    { status: from },
    { status: to, ...(to === 'approved' && { approved_by: userId, approved_at: new Date().toISOString() }) },
  )

/** Whoever scans one thing after another scans into the quantity: the shortest barcode has eight digits. */
const SHORTEST_BARCODE = 10_000_000

export const purchaseOrderSchema = z.object({
  supplier_id: z.string(),
  expected_delivery_date: z.string(),
  notes: z.string(),
  items: z.array(
    z.object({
      id: z.string(),
      product_id: z.string(),
      description: z.string().check(z.trim(), z.minLength(1, 'Choose a product, or say what it is')),
      /** How many stock units a pack holds. */
      pack_size: z.number(),
      packs: z.nullable(z.number().check(z.lt(SHORTEST_BARCODE, 'This is a barcode'))),
      pack_cost: z.nullable(z.number()),
    }),
  ),
})

type Values = z.output<typeof purchaseOrderSchema>
export type OrderLine = Values['items'][number]

export const EMPTY_LINE = { product_id: '', description: '', pack_size: 1, packs: 1, pack_cost: 0 }

const rounded = (value: number) => Number(value.toFixed(4))

/** Suppliers sell by the case. Orders, vouchers and shelves count stock units. */
export function lineInUnits({ pack_size, packs, pack_cost }: Omit<OrderLine, 'id'>) {
  const subtotal = (packs ?? 0) * (pack_cost ?? 0)
  return {
    quantity: rounded((packs ?? 0) * pack_size),
    unit_cost: rounded((pack_cost ?? 0) / pack_size),
    subtotal,
    vat_amount: multiplyMoney(subtotal, STANDARD_VAT_RATE),
  }
}

export const totalOf = (lines: readonly Pick<OrderLine, 'packs' | 'pack_cost'>[]) =>
  lines.reduce((sum, { packs, pack_cost }) => sum + (packs ?? 0) * (pack_cost ?? 0), 0)

/** What a product brings into its line. */
export const productInLine = (product: Parameters<typeof packCost>[0] & { name: string }) => ({
  description: product.name,
  pack_size: 1,
  pack_cost: packCost(product),
})

/** The same price by the unit, in another pack. */
export const inPacksOf = (pack_size: number, line: Pick<OrderLine, 'pack_size' | 'pack_cost'>) => ({
  pack_size,
  pack_cost: rounded(((line.pack_cost ?? 0) / line.pack_size) * pack_size),
})

export const createPurchaseOrder =
  ({ tenantId, branchId }: PartialPlace, userId: string | undefined) =>
  async ({ id, values }: RecordChange<Values>) => {
    if (!tenantId || !branchId) throw new Error('No branch selected')
    const { items, notes, ...fields } = values
    const total = totalOf(items)
    return insertWithLines(
      {
        table: 'purchase_orders',
        row: {
          id,
          tenant_id: tenantId,
          branch_id: branchId,
          po_number: timeDocumentNumber('PO'),
          supplier_id: fields.supplier_id || null,
          expected_delivery_date: fields.expected_delivery_date || null,
          notes: notes || null,
          total_amount: total,
          total_vat: multiplyMoney(total, STANDARD_VAT_RATE),
          created_by: userId,
        },
      },
      {
        table: 'purchase_order_items',
        rows: items.map((line) => ({
          id: line.id,
          purchase_order_id: id,
          product_id: line.product_id || null,
          description: line.description,
          ...lineInUnits(line),
        })),
      },
    )
  }

export async function readPurchaseOrder(id: string) {
  const { data } = await backendClient
    .from('purchase_orders')
    .select(
      '*, supplier:fin_suppliers(name), approver:profiles!approved_by(full_name), lines:purchase_order_items(id, product_id, description, quantity, unit_cost, quantity_received)',
    )
    .eq('id', id)
    .order('created_at', { referencedTable: 'purchase_order_items' })
    .order('id', { referencedTable: 'purchase_order_items' })
    .maybeSingle()
    .throwOnError()
  return data
}

export type PurchaseOrder = NonNullable<Awaited<ReturnType<typeof readPurchaseOrder>>>

/** With `All`, also what nobody waits for any more. */
export const outstandingOf =
  ({ tenantId, branchId }: PartialPlace, isAll: boolean) =>
  () => {
    const query = backendClient
      .rpc('outstanding_on_order', undefined, { get: true })
      .select('*')
      .eq('tenant_id', tenantId ?? '')
    if (branchId) query.eq('branch_id', branchId)
    if (!isAll) query.is('backorder_closed_at', null)
    return query
  }

/** The backend writes down who it was, when, and what was given up. */
export const closeShort = (lineId: string, reason: string) =>
  updateExpected(
    'purchase_order_items',
    lineId,
    { backorder_closed_at: null },
    { backorder_closed_at: new Date().toISOString(), backorder_close_reason: reason },
  )
