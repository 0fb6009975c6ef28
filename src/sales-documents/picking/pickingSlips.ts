import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'

export const SLIP_STATUSES = { open: 'Open', picked: 'Picked', cancelled: 'Cancelled' }

export const slipStatusLabel = (status: string) =>
  SLIP_STATUSES[status as keyof typeof SLIP_STATUSES] ?? status

export const pickingSlipsOf =
  ({ tenantId, branchId }: PartialPlace) =>
  () => {
    const query = backendClient
      .rpc('picking_slip_list', undefined, { get: true })
      .select('*')
      .eq('tenant_id', tenantId ?? '')
    return branchId ? query.eq('branch_id', branchId) : query
  }

export async function readPickingSlip(id: string) {
  const { data: slip } = await backendClient
    .from('picking_slips')
    .select(
      `id, slip_number, status, cancel_reason, sales_order_id,
       order:sales_orders(order_number, client:fin_customers(name)),
       lines:picking_slip_lines(
         id, line_no, description, qty_to_pick, qty_picked, sales_order_line_id, product:products(tracking_mode),
         picked:picking_slip_line_units(unit:stock_units(id, serial_number, unit_number)))`,
    )
    .eq('id', id)
    .order('line_no', { referencedTable: 'picking_slip_lines' })
    .maybeSingle()
    .throwOnError()
  if (!slip) return null
  const units = slip.status === 'open' ? await readUnitsToPick(slip.sales_order_id) : []
  return {
    ...slip,
    lines: slip.lines.map(({ product, picked, ...line }) => ({
      ...line,
      isSerial: product?.tracking_mode === 'serial',
      units:
        slip.status === 'open'
          ? units
              .filter(({ source_line_id }) => source_line_id === line.sales_order_line_id)
              .map(({ unit }) => unit)
          : picked.map(({ unit }) => unit),
    })),
  }
}

export type PickingSlip = NonNullable<Awaited<ReturnType<typeof readPickingSlip>>>
export type SlipLine = PickingSlip['lines'][number]

/** Those that the order holds and that no other slip has picked. */
async function readUnitsToPick(orderId: string) {
  const { data } = await backendClient
    .from('stock_allocations')
    .select('source_line_id, unit:stock_units!inner(id, serial_number, unit_number)')
    .eq('source_type', 'sales_order')
    .eq('source_id', orderId)
    .eq('released', false)
    .eq('stock_units.status', 'allocated')
    .order('id')
    .throwOnError()
  return data
}

export const unitLabel = ({ id, serial_number, unit_number }: SlipLine['units'][number]) =>
  serial_number ?? unit_number ?? id.slice(0, 8)

/** What was taken from the shelf, by line of the slip: a quantity, or the serial units themselves. */
export type Picks = Record<string, number | readonly string[] | null>

/** A unit that another slip has picked meanwhile is no longer shown, and goes with no pick. */
export const picksOf = (lines: readonly SlipLine[], picks: Picks) =>
  lines.flatMap(({ id, units }) => {
    const pick = picks[id] ?? 0
    const unit_ids =
      typeof pick === 'number' ? [] : pick.filter((unit) => units.some(({ id }) => id === unit))
    const quantity = typeof pick === 'number' ? pick : unit_ids.length
    return quantity > 0 ? [{ line_id: id, quantity, unit_ids }] : []
  })
