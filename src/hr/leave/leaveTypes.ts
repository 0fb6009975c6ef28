import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { saveRow } from '@/core/writes'
import { capitalised } from '@/shared/capitals'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

const choices = (values: readonly string[]) =>
  values.map((value) => ({ value, label: capitalised(value.replace('_', ' ')) }))

export const LEAVE_CATEGORIES = choices([
  'annual',
  'sick',
  'family',
  'maternity',
  'parental',
  'study',
  'unpaid',
  'other',
])
export const LEAVE_ACCRUAL_METHODS = choices(['monthly', 'cycle', 'none', 'once_off'])

const needed = () => z.string().check(z.trim(), z.minLength(1))
const amount = () => z.nullable(z.number().check(z.minimum(0)))

export const leaveTypeSchema = z.object({
  code: needed().check(z.toUpperCase()),
  name: needed(),
  category: z.string(),
  accrual_method: z.string(),
  accrual_rate_days: amount(),
  cycle_months: amount(),
  cycle_entitlement_days: amount(),
  max_balance_days: amount(),
  requires_attachment_after_days: amount(),
  is_paid: z.boolean(),
  requires_approval: z.boolean(),
  allow_negative: z.boolean(),
  applies_to_probation: z.boolean(),
  is_active: z.boolean(),
  notes: z.string(),
})

export const NEW_LEAVE_TYPE = {
  category: 'annual',
  is_paid: true,
  accrual_method: 'monthly',
  accrual_rate_days: 1.25,
  max_balance_days: 30,
  requires_approval: true,
  applies_to_probation: true,
  is_active: true,
}

export const leaveTypesOf = (tenantId: string) => ({
  queryKey: ['hr_leave_types', tenantId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('hr_leave_types')
        .select()
        .eq('tenant_id', tenantId)
        .order('category')
        .order('name')
        .order('id')
        .range(from, to),
    ),
})
export type LeaveType = Awaited<ReturnType<ReturnType<typeof leaveTypesOf>['queryFn']>>[number]

/** Without a figure nothing accrues; without a limit there is none. */
const NONE_IS_NOUGHT = ['accrual_rate_days', 'cycle_months', 'cycle_entitlement_days'] as const

export const saveLeaveType = (tenantId: string) => {
  const save = saveRow('hr_leave_types', { tenant_id: tenantId })
  return (change: RecordChange<z.output<typeof leaveTypeSchema>>) => {
    const changes = { ...change.changes }
    for (const name of NONE_IS_NOUGHT) if (changes[name] === null) changes[name] = 0
    return save({ ...change, changes })
  }
}

/** What accrues how fast: "1.25 d/mo". */
export function entitlementText(type: LeaveType): string {
  if (type.accrual_method === 'monthly') return `${(type.accrual_rate_days ?? 0).toFixed(2)} d/mo`
  if (type.accrual_method === 'cycle') {
    return `${type.cycle_entitlement_days ?? 0} d / ${type.cycle_months ?? 0} mo`
  }
  return '—'
}
