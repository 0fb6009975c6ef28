/*
 * Reads and writes the serial-numbered units of a branch and holds the form rules for them. The
 * reads are query objects or a row source, bound to a branch or tenant before they run. Both
 * writes end in the same `add_stock_units` call and differ in `p_are_missing`: false for a unit
 * entered by form, true for serials captured against a row of `missingSerials`. Each unit is sent
 * with an id that exists before the call.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { Row } from '@/core/writes'
import { newId } from '@/shared/ids'
import { z } from '@/shared/zod'
import type { RowSource } from '@/ui/dataTable/backendRows'
import type { RecordChange } from '@/ui/record/useRecordForm'

/**
 * The two product fields come from the view and not from `stock_units`, so they are added by hand
 * to the picked columns.
 */
export type ListedUnit = Pick<
  Row<'stock_units'>,
  'id' | 'serial_number' | 'unit_number' | 'status' | 'condition' | 'received_at' | 'cost'
> & { product_name: string; product_sku: string | null }

/**
 * The cast goes through `unknown`, so the compiler does not compare the selected columns with
 * `ListedUnit`: a column added to one must be added to the other. The inner function builds a new
 * query at each call.
 */
export const unitsOf = (branchId: string) => () =>
  backendClient
    .from('stock_unit_list')
    .select('id, serial_number, unit_number, product_name, product_sku, status, condition, received_at, cost')
    // Types take every column of a view for one that may be empty.
    .eq('branch_id', branchId) as unknown as ReturnType<RowSource<ListedUnit>>

/** Goods of which the branch has more than it has serial numbers. */
export const missingSerials = (branchId: string) => ({
  queryKey: ['missing_serials', branchId],
  queryFn: async () => {
    const { data } = await backendClient.rpc('missing_serials', { _branch_id: branchId }).throwOnError()
    return data
  },
  enabled: Boolean(branchId),
})

export type MissingSerials = Awaited<ReturnType<ReturnType<typeof missingSerials>['queryFn']>>[number]

export const serialProducts = (tenantId: string) => ({
  queryKey: ['products', 'with-serials', tenantId],
  // Names can repeat, so `id` settles the order among equals. Without it a product could change
  // places between two page reads and be read twice or skipped.
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('products')
        .select('id, name, sku')
        .eq('customer_id', tenantId)
        .eq('tracking_mode', 'serial')
        .order('name')
        .order('id')
        .range(from, to),
    ),
  enabled: Boolean(tenantId),
})

/** What shows units, or how many there are. */
export const SHOWS_UNITS = ['stock_units', 'stock_unit_list', 'missing_serials', 'branch_stock', 'stock_list']

export const CONDITIONS = [
  { value: 'new', label: 'New' },
  { value: 'used', label: 'Used' },
  { value: 'refurbished', label: 'Refurbished' },
  { value: 'damaged', label: 'Damaged' },
]

/** The marks that a maker puts on a part. */
export const MARKS = [
  'frame',
  'receiver',
  'barrel',
  'bolt',
  'imei',
  'imei2',
  'engine',
  'chassis',
  'additional_mark',
]

/**
 * The serial number is trimmed before its length is checked, so one made of spaces alone is
 * refused. `cost` may be null, which keeps "not known" apart from zero.
 */
export const unitSchema = z.object({
  product_id: z.string().check(z.minLength(1, 'Pick a product')),
  serial_number: z.string().check(z.trim(), z.minLength(1, 'Serial number is required')),
  condition: z.string(),
  cost: z.nullable(z.number()),
  warranty_starts_at: z.string(),
  warranty_expires_at: z.string(),
  notes: z.string(),
  identifiers: z.array(z.object({ id: z.string(), type: z.string(), value: z.string() })),
})

/** Whole or not at all; a repeat after a lost answer adds nothing. */
export const addUnit =
  (branchId: string) =>
  async ({ id, changes, values }: RecordChange<z.output<typeof unitSchema>>): Promise<void> => {
    // `id` is written after the spread so that it wins over an `id` among the changes. The product
    // is an argument of its own, and the unit goes as a list of one.
    await backendClient
      .rpc('add_stock_units', {
        p_branch_id: branchId,
        p_product_id: values.product_id,
        p_units: [{ ...changes, id }],
        p_are_missing: false,
      })
      .throwOnError()
  }

export const missingUnitsSchema = z.object({
  units: z.array(z.object({ id: z.string(), serial_number: z.string() })),
})

/**
 * `withSerials` matches by the exact text: with A on the list, scanning A and B keeps A's row and
 * makes a new id for B, and a serial that is no longer in the scan drops out.
 */
type TypedUnits = z.output<typeof missingUnitsSchema>['units']

/** What was scanned keeps its id for as long as it stands there. */
export const withSerials = (units: TypedUnits, serials: readonly string[]): TypedUnits =>
  serials.map(
    (serial) =>
      units.find(({ serial_number }) => serial_number === serial) ?? { id: newId(), serial_number: serial },
  )

export const captureMissing =
  (branchId: string, { product_id }: MissingSerials) =>
  async ({ values }: RecordChange<z.output<typeof missingUnitsSchema>>): Promise<void> => {
    // The product comes from the chosen row and not from the form, and all the typed units go in
    // one call.
    await backendClient
      .rpc('add_stock_units', {
        p_branch_id: branchId,
        p_product_id: product_id,
        p_units: values.units,
        p_are_missing: true,
      })
      .throwOnError()
  }
