import type { Place } from '@/core/place'
import { insertWithLines } from '@/core/writes'
import { z } from '@/shared/zod'

export const PREP_SHEET_TYPES = [
  { value: 'prep', label: 'Prep Sheet (Daily)' },
  { value: 'bulk', label: 'Bulk/Yield Sheet' },
  { value: 'fresh', label: 'Fruit & Veg Sheet' },
  { value: 'dry', label: 'Dry Stock Sheet' },
]

const quantity = z.nullable(z.number())

export const prepLinesSchema = z.object({
  items: z.array(
    z.object({
      id: z.string(),
      product_id: z.string().check(z.minLength(1, 'Choose the product')),
      opening_qty: quantity,
      prepared_qty: quantity,
      issued_qty: quantity,
      wasted_qty: quantity,
      closing_qty: quantity,
      unit_cost: z.number(),
    }),
  ),
})

export type PrepLine = z.output<typeof prepLinesSchema>['items'][number]

/** Above nought more should be there than was counted at closing. */
export function varianceOf(line: Omit<PrepLine, 'id' | 'product_id' | 'unit_cost'>): number {
  const { opening_qty, prepared_qty, issued_qty, wasted_qty, closing_qty } = line
  const variance =
    (opening_qty ?? 0) + (prepared_qty ?? 0) - (issued_qty ?? 0) - (wasted_qty ?? 0) - (closing_qty ?? 0)
  // Grams added up as fractions of a kilogram leave a trace behind the last digit that anybody typed.
  return Number(variance.toFixed(3))
}

export const varianceCost = (line: PrepLine): number => Math.abs(varianceOf(line)) * line.unit_cost

export interface PrepSheet extends Pick<Place, 'tenantId' | 'branchId'> {
  id: string
  type: string
  startedAt: string
}

/** The sheet as it stands: saved again, it replaces what was saved before. */
export const savePrepSheet = (sheet: PrepSheet, lines: readonly PrepLine[]) =>
  insertWithLines(
    {
      table: 'prep_sheets',
      row: {
        id: sheet.id,
        tenant_id: sheet.tenantId,
        branch_id: sheet.branchId,
        sheet_type: sheet.type,
        created_at: sheet.startedAt,
      },
    },
    {
      table: 'prep_sheet_items',
      rows: lines.map((line) => ({
        ...line,
        prep_sheet_id: sheet.id,
        opening_qty: line.opening_qty ?? 0,
        prepared_qty: line.prepared_qty ?? 0,
        issued_qty: line.issued_qty ?? 0,
        wasted_qty: line.wasted_qty ?? 0,
        closing_qty: line.closing_qty ?? 0,
      })),
    },
  )
