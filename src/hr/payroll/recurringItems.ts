import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

const readItems = (tenantId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('hr_recurring_items')
      .select(
        `id, amount, start_date, end_date, earning_type_id, created_at, employee:hr_employees (first_name, last_name),
         earning:hr_earning_types (label), deduction:hr_deduction_types (label)`,
      )
      .eq('tenant_id', tenantId)
      .order('created_at', { ascending: false })
      .order('id')
      .range(from, to),
  )
export type RecurringItem = Awaited<ReturnType<typeof readItems>>[number]

export const recurringItemsOf = (tenantId: string) => ({
  queryKey: ['hr_recurring_items', tenantId],
  queryFn: () => readItems(tenantId),
})

export const KINDS = [
  { value: 'earning', label: 'Earning' },
  { value: 'deduction', label: 'Deduction' },
] as const
export type Kind = (typeof KINDS)[number]['value']

export const kindOf = ({ earning_type_id }: RecurringItem): string =>
  earning_type_id ? 'Earning' : 'Deduction'
export const componentOf = ({ earning, deduction }: RecurringItem): string =>
  (earning ?? deduction)?.label ?? '—'

/** The law sets them, and each run works them out. */
const STATUTORY = ['PAYE', 'UIF', 'UIF_ER', 'SDL']

/** What an item can be. */
export const componentsOf = (tenantId: string) => ({
  queryKey: ['hr_earning_types', tenantId],
  async queryFn() {
    const read = (table: 'hr_earning_types' | 'hr_deduction_types') =>
      backendClient
        .from(table)
        .select('id, label, code')
        .eq('tenant_id', tenantId)
        .eq('is_active', true)
        .order('label')
        .throwOnError()
    const [earnings, deductions] = await Promise.all([read('hr_earning_types'), read('hr_deduction_types')])
    return {
      earning: earnings.data,
      deduction: deductions.data.filter(({ code }) => !STATUTORY.includes(code)),
    }
  },
})

export const itemSchema = z
  .object({
    employee_id: z.string().check(z.minLength(1, 'Pick an employee')),
    kind: z.enum(['earning', 'deduction']),
    component_id: z.string().check(z.minLength(1, 'Pick a component')),
    amount: z.nullable(z.number()).check(z.refine((amount) => Boolean(amount), 'Enter the amount')),
    start_date: z.string().check(z.minLength(1, 'Enter the first day')),
    end_date: z.string(),
  })
  .check(
    z.refine(({ start_date, end_date }) => !end_date || end_date >= start_date, {
      path: ['end_date'],
      error: 'This lies before the start',
    }),
  )
export type ItemValues = z.output<typeof itemSchema>

export const saveItem =
  (tenantId: string) =>
  ({ values: { kind, component_id, ...values }, ...change }: RecordChange<ItemValues>) =>
    saveRow('hr_recurring_items', { tenant_id: tenantId })({
      ...change,
      changes: {
        ...values,
        end_date: values.end_date || null,
        earning_type_id: kind === 'earning' ? component_id : null,
        deduction_type_id: kind === 'deduction' ? component_id : null,
      },
    })
