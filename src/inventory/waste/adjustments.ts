import { backendClient } from '@/core/backendClient'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { RecordChange } from '@/ui/record/useRecordForm'

export const ADJUSTMENT_TYPES = [
  { value: 'waste', label: 'Waste' },
  { value: 'spoilage', label: 'Spoilage' },
  { value: 'damage', label: 'Damage' },
  { value: 'theft', label: 'Theft' },
  { value: 'correction', label: 'Correction' },
  { value: 'donation', label: 'Donation' },
]

export const adjustmentsOf = (branchId: string) => () =>
  backendClient
    .from('stock_adjustments')
    .select(
      'id, quantity_change, adjustment_type, reason_code, notes, created_at, products(name), profiles(full_name)',
    )
    .eq('branch_id', branchId)

export type Adjustment = RowOf<ReturnType<typeof adjustmentsOf>>

export const adjustmentSchema = z.object({
  product_id: z.string(),
  adjustment_type: z.string(),
  quantity_change: z.number(),
  reason_code: z.string(),
  notes: z.string(),
  units: z.array(z.object({ id: z.string(), label: z.string() })),
})

/** Only a correction can find goods: whoever writes 5 for waste means that 5 are gone. */
export const signedChange = (type: string, quantity: number): number =>
  type === 'correction' ? quantity : -Math.abs(quantity)

const DUPLICATE = '23505'

/** The backend takes the goods out of stock with it, so it is written once and never changed. */
export const recordStockAdjustment =
  (branchId: string, userId: string | undefined) =>
  async ({ id, changes, values }: RecordChange<z.output<typeof adjustmentSchema>>): Promise<void> => {
    if (!userId) throw new Error('Not authenticated')
    const { units, ...fields } = changes
    const { error } = await backendClient.from('stock_adjustments').insert({
      ...fields,
      id,
      branch_id: branchId,
      product_id: values.product_id,
      quantity_change: signedChange(values.adjustment_type, values.quantity_change),
      adjusted_by: userId,
      ...(units?.length && { unit_ids: units.map((unit) => unit.id) }),
    })
    // An attempt before this one has landed, and only its answer was lost.
    if (error && error.code !== DUPLICATE) throw error
  }
