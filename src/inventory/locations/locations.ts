import { backendClient } from '@/core/backendClient'
import type { Place } from '@/core/place'
import { readAllPages } from '@/core/readPages'
import { insertWithLines, type Row, saveRow, updateExpected } from '@/core/writes'
import { stepOf } from '@/inventory/lines/stepOf'
import { timeDocumentNumber } from '@/shared/ids'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { RecordChange } from '@/ui/record/useRecordForm'

export const STOCK_LOCATION_TYPES = [
  { value: 'store_room', label: 'Store Room' },
  { value: 'front_counter', label: 'Front Counter' },
  { value: 'cold_room', label: 'Cold Room' },
  { value: 'freezer', label: 'Freezer' },
  { value: 'prep', label: 'Prep Area' },
  { value: 'bar', label: 'Bar' },
  { value: 'other', label: 'Other' },
]

export const kindLabel = (kind: string | null) =>
  STOCK_LOCATION_TYPES.find(({ value }) => value === kind)?.label ?? kind ?? 'Other'

export type StockLocation = Row<'stock_locations'>

/** How many products each place holds. */
export const heldProductsQuery = (branchId: string) => ({
  queryKey: ['location_stock', branchId, 'held'],
  queryFn: async () => {
    const { data } = await backendClient
      .from('stock_locations')
      .select('id, held:stock_location_inventory(count)')
      .eq('branch_id', branchId)
      .gt('held.qty_on_hand', 0)
      .throwOnError()
    return new Map(data.map(({ id, held }) => [id, held[0]?.count ?? 0]))
  },
})

export const stockLocationsQuery = (branchId: string) => ({
  queryKey: ['stock_locations', branchId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('stock_locations')
        .select()
        .eq('branch_id', branchId)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

export const locationSchema = z.object({
  name: z.string().check(z.minLength(1, 'Enter a name')),
  code: z.string(),
  kind: z.string(),
  is_default_sales: z.boolean(),
  is_default_grv: z.boolean(),
  is_active: z.boolean(),
})

/** A branch sells from one place and receives at one: the backend takes the mark from the last one with it. */
export const saveLocation = ({ tenantId, branchId }: Pick<Place, 'tenantId' | 'branchId'>) =>
  saveRow('stock_locations', { tenant_id: tenantId, branch_id: branchId })

export const locationStockOf = (locationId: string) => () =>
  backendClient
    .rpc('location_stock', undefined, { get: true })
    .select('id, product_name, sku, qty_on_hand, min_level, par_level, max_level, stock_level')
    .eq('location_id', locationId)

export type HeldStock = RowOf<ReturnType<typeof locationStockOf>>

export const LEVELS = { min_level: 'Min', par_level: 'Par', max_level: 'Max' } as const

export const setLevel = (id: string, level: keyof typeof LEVELS, value: number | null) =>
  updateExpected('stock_location_inventory', id, {}, { [level]: value })

export const locationTransfersOf = (branchId: string) => () =>
  backendClient
    .from('stock_location_transfers')
    .select(
      `id, reference, status, created_at,
       from:stock_locations!stock_location_transfers_from_location_id_fkey(name),
       to:stock_locations!stock_location_transfers_to_location_id_fkey(name)`,
    )
    .eq('branch_id', branchId)

export type LocationTransfer = RowOf<ReturnType<typeof locationTransfersOf>>

export const locationTransferLines = (transferId: string) => ({
  queryKey: ['stock_location_transfers', 'lines', transferId],
  async queryFn() {
    const { data } = await backendClient
      .from('stock_location_transfer_lines')
      .select('id, qty_sent, products(name, sku)')
      .eq('transfer_id', transferId)
      .throwOnError()
    return data.toSorted((one, other) => (one.products?.name ?? '').localeCompare(other.products?.name ?? ''))
  },
})

export const locationTransferSchema = z
  .object({
    from_location_id: z.string(),
    to_location_id: z.string(),
    lines: z
      .array(
        z.object({
          id: z.string(),
          product_id: z.string(),
          qty_sent: z.nullable(z.number().check(z.gt(0, 'Enter more than 0'))),
        }),
      )
      .check(z.refine((lines) => lines.some(isFilled), 'Choose what is moved')),
  })
  .check(
    z.refine(({ from_location_id, to_location_id }) => from_location_id !== to_location_id, {
      error: 'From and To must be different locations',
      path: ['to_location_id'],
    }),
  )

function isFilled({ product_id, qty_sent }: { product_id: string; qty_sent: number | null }): boolean {
  return product_id !== '' && (qty_sent ?? 0) > 0
}

const sent = () => ({ status: 'in_transit', sent_at: new Date().toISOString() })

export const createLocationTransfer =
  ({ tenantId, branchId }: Pick<Place, 'tenantId' | 'branchId'>, isSent: () => boolean) =>
  ({ id, values }: RecordChange<z.output<typeof locationTransferSchema>>) => {
    const { lines, ...ends } = values
    return insertWithLines(
      {
        table: 'stock_location_transfers',
        row: {
          ...ends,
          id,
          tenant_id: tenantId,
          branch_id: branchId,
          reference: timeDocumentNumber('TFR'),
          ...(isSent() ? sent() : { status: 'draft' }),
        },
      },
      {
        table: 'stock_location_transfer_lines',
        rows: lines
          .filter(isFilled)
          .map((line) => ({ ...line, transfer_id: id, qty_sent: line.qty_sent ?? 0 })),
      },
    )
  }

export const sendLocationTransfer = (id: string) =>
  updateExpected('stock_location_transfers', id, { status: 'draft' }, sent())

export const receiveLocationTransfer = stepOf((id: string) =>
  backendClient.rpc('receive_stock_transfer', { _transfer_id: id }).throwOnError(),
)
