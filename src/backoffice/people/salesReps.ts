import { backendClient } from '@/core/backendClient'
import type { Tables } from '@/core/database.types'
import { readAllPages } from '@/core/readPages'
import { saveRow } from '@/core/writes'
import { money } from '@/shared/officeText'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

export type SalesRep = Tables<'sales_reps'>

export const COMMISSION_TYPES = [
  { value: 'percentage', label: 'Percentage (%)' },
  { value: 'flat', label: 'Flat Amount (R)' },
]

export const salesRepSchema = z
  .object({
    name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
    code: z.string().check(z.trim(), z.minLength(1, 'Enter a code')),
    commission_rate: z.nullable(z.number().check(z.gte(0, 'Enter 0 or more'))),
    commission_type: z.string(),
    is_active: z.boolean(),
  })
  .check(
    z.refine(
      ({ commission_type, commission_rate }) => commission_type === 'flat' || !(commission_rate! > 100),
      {
        path: ['commission_rate'],
        message: 'More than 100% of a sale can’t be paid out',
      },
    ),
  )

export const commissionText = ({
  commission_rate: rate,
  commission_type: type,
}: Pick<SalesRep, 'commission_rate' | 'commission_type'>): string =>
  type === 'flat' ? money(rate) : `${rate}%`

/** One list for the whole company, whichever branch it is opened in. */
export const readSalesReps = (tenantId: string): Promise<SalesRep[]> =>
  readAllPages((from, to) =>
    backendClient
      .from('sales_reps')
      .select('*')
      .eq('tenant_id', tenantId)
      .order('name')
      .order('id')
      .range(from, to),
  )

/** An empty rate is none. */
export function saveSalesRep(tenantId: string) {
  const save = saveRow('sales_reps', { tenant_id: tenantId })
  return (change: RecordChange<z.output<typeof salesRepSchema>>) =>
    save({
      ...change,
      changes: { ...change.changes, ...(change.changes.commission_rate === null && { commission_rate: 0 }) },
    })
}

/** Brings a removed one back as it was, once, however often it is asked for. */
export async function restoreSalesRep(rep: SalesRep): Promise<void> {
  await backendClient.from('sales_reps').upsert(rep).select('id').single().throwOnError()
}
