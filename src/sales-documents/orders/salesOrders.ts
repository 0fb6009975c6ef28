import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { insertWithLines } from '@/core/writes'
import { sastDateString } from '@/shared/tradingDay'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { copyOfLine } from '../lines/copiedLines'
import { documentLinesSchema, writtenLines } from '../lines/documentLines'
import { saveDocumentLineUnits } from '../lines/documentLineUnits'
import { computeDocumentTotals, computeLineTotals } from '../lines/lineTotals'
import { nextNumber } from '../nextNumber'

export const ORDER_STATUSES = {
  draft: 'Draft',
  confirmed: 'Confirmed',
  allocated: 'Allocated',
  picking: 'Picking',
  picked: 'Picked',
  part_delivered: 'Part delivered',
  delivered: 'Delivered',
  invoiced: 'Invoiced',
  closed: 'Closed',
  on_hold: 'On hold',
  cancelled: 'Cancelled',
}

export const orderStatusLabel = (status: string) =>
  ORDER_STATUSES[status as keyof typeof ORDER_STATUSES] ?? ORDER_STATUSES.draft

export const salesOrdersOf =
  ({ tenantId, branchId }: PartialPlace) =>
  () => {
    const query = backendClient
      .rpc('sales_order_list', undefined, { get: true })
      .select('*')
      .eq('tenant_id', tenantId ?? '')
    return branchId ? query.eq('branch_id', branchId) : query
  }

export const orderSchema = z.object({
  client_id: z.string().check(z.minLength(1, 'Client required')),
  required_date: z.string(),
  notes: z.string().check(z.trim()),
  lines: documentLinesSchema,
})

/** The accounts that a branch's documents are invoiced in: the branch's own, or else the company's first. */
export async function bookOf(tenantId: string, branchId: string) {
  const { data: branch } = await backendClient
    .from('branches')
    .select('book_id')
    .eq('id', branchId)
    .single()
    .throwOnError()
  if (branch.book_id) return branch.book_id
  const { data: books } = await backendClient
    .from('accounting_books')
    .select('id')
    .eq('customer_id', tenantId)
    .order('created_at')
    .order('id')
    .limit(1)
    .throwOnError()
  return books[0]?.id ?? null
}

export const createSalesOrder =
  ({ tenantId, branchId }: PartialPlace) =>
  async ({ id, values }: Pick<RecordChange<z.output<typeof orderSchema>>, 'id' | 'values'>) => {
    if (!tenantId || !branchId) throw new Error('No branch selected')
    const lines = writtenLines(values.lines)
    const totals = computeDocumentTotals(lines)
    const order = await insertWithLines(
      {
        table: 'sales_orders',
        row: {
          id,
          tenant_id: tenantId,
          branch_id: branchId,
          book_id: await bookOf(tenantId, branchId),
          order_number: await nextNumber({ tenantId, branchId }, 'sales_order'),
          client_id: values.client_id,
          status: 'draft',
          order_date: sastDateString(),
          required_date: values.required_date || null,
          subtotal_excl: totals.excl,
          vat_amount: totals.vat,
          total_incl: totals.incl,
          notes: values.notes || null,
        },
      },
      {
        table: 'sales_order_lines',
        rows: lines.map((line, place) => {
          const { excl, vat } = computeLineTotals(line)
          return {
            id: line.id,
            tenant_id: tenantId,
            sales_order_id: id,
            line_no: place + 1,
            product_id: line.product_id,
            description: line.description,
            quantity_ordered: line.quantity,
            unit_price_excl: line.unit_price_excl,
            discount_percent: line.discount_percent,
            vat_rate: line.vat_rate,
            vat_amount: vat,
            line_total_excl: excl,
          }
        }),
      },
    )
    await saveDocumentLineUnits({
      tenantId,
      docType: 'sales_order',
      docId: id,
      docLineIds: lines.map((line) => line.id),
      lines,
      isSandbox: order.is_sandbox,
    })
    return order
  }

export async function readSalesOrder(id: string) {
  const { data } = await backendClient
    .from('sales_orders')
    .select('*, client:fin_customers(name), lines:sales_order_lines(*)')
    .eq('id', id)
    .order('line_no', { referencedTable: 'sales_order_lines' })
    .order('id', { referencedTable: 'sales_order_lines' })
    .maybeSingle()
    .throwOnError()
  return data
}

/** What a new order begins with that repeats an earlier one. */
export async function copyOfOrder(id: string) {
  const { data: order } = await backendClient
    .from('sales_orders')
    .select('client_id, notes, lines:sales_order_lines(*, product:products(tracking_mode, sku))')
    .eq('id', id)
    .order('line_no', { referencedTable: 'sales_order_lines' })
    .single()
    .throwOnError()
  return {
    ...order,
    lines: order.lines.map((line) => copyOfLine({ ...line, quantity: line.quantity_ordered })),
  }
}

export type OrderCopy = Awaited<ReturnType<typeof copyOfOrder>>

export type SalesOrder = NonNullable<Awaited<ReturnType<typeof readSalesOrder>>>
export type OrderLine = SalesOrder['lines'][number]

/** What an order's goods go through, in parts where they have to. */
export type Move = 'deliver' | 'invoice'

const MOVED = { deliver: 'quantity_delivered', invoice: 'quantity_invoiced' } as const

/** How much of a line is still to be delivered or invoiced. */
export const leftOf = (line: OrderLine, move: Move): number =>
  Math.max(line.quantity_ordered - line.quantity_cancelled - line[MOVED[move]], 0)

const IS_DONE: Record<Move, readonly string[]> = {
  deliver: ['draft', 'delivered', 'invoiced', 'closed', 'on_hold', 'cancelled'],
  invoice: ['draft', 'invoiced', 'closed', 'cancelled'],
}

export const isOffered = (status: string, move: Move) => !IS_DONE[move].includes(status)

/** Who has paid first may still wait for his goods. Most orders that were invoiced are done, so they offer it less loudly. */
export const mayWaitForGoods = (status: string) => status === 'invoiced'

/** Nothing is set aside before an order is confirmed, and what left with it needs no slip. */
export const mayBePicked = (status: string) =>
  ['confirmed', 'allocated', 'picking', 'part_delivered'].includes(status)
