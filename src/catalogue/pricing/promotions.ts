import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { type Row, saveRow, updateExpected } from '@/core/writes'
import { momentOf } from '@/shared/typedMoment'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

export type Promotion = Row<'promotions'>

export const promotionsQuery = (tenantId: string) => ({
  queryKey: ['promotions', tenantId, 'page'],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('promotions')
        .select('*')
        .eq('tenant_id', tenantId)
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to),
    ),
})

export const PROMOTION_TYPES = [
  { value: 'percentage', label: 'Percentage Off', short: 'Percentage' },
  { value: 'fixed', label: 'Fixed Amount Off', short: 'Fixed' },
  { value: 'buy_x_get_y', label: 'Buy X Get Y', short: 'Buy X Get Y' },
  { value: 'happy_hour', label: 'Happy Hour', short: 'Happy Hour' },
]

export const PROMOTION_REACHES = [
  { value: 'all', label: 'All Products' },
  { value: 'category', label: 'Specific Category' },
  { value: 'product', label: 'Specific Products' },
]

type Dated = Pick<Promotion, 'is_active' | 'start_date' | 'end_date'>

export function promotionStatus({ is_active, start_date, end_date }: Dated, now = Date.now()) {
  if (!is_active) return 'Inactive'
  if (Date.parse(start_date) > now) return 'Scheduled'
  return Date.parse(end_date) < now ? 'Expired' : 'Active'
}

const NEEDED = 'Name, start and end dates required'

export const promotionSchema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, NEEDED)),
  description: z.string().check(z.trim()),
  promotion_type: z.string(),
  value: z.nullable(z.number().check(z.nonnegative('Enter 0 or more'))),
  start_date: z.string().check(z.minLength(1, NEEDED)),
  end_date: z.string().check(z.minLength(1, NEEDED)),
  applies_to: z.string(),
})

export const createPromotion =
  (tenantId: string, userId: string | undefined) =>
  (change: RecordChange<z.output<typeof promotionSchema>>) =>
    saveRow('promotions', { tenant_id: tenantId, created_by: userId ?? null, is_active: true })({
      ...change,
      changes: {
        ...change.changes,
        start_date: momentOf(change.values.start_date),
        end_date: momentOf(change.values.end_date),
      },
    })

export const switchPromotion = ({ id, is_active }: Promotion) =>
  updateExpected('promotions', id, {}, { is_active: !is_active })
