import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { callServerFunction, type FunctionReply } from '@/core/serverFunctions'
import { capitalised } from '@/shared/capitals'
import { day, money } from '@/shared/officeText'
import { addDays, sastDateString } from '@/shared/tradingDay'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { inScope } from '../inScope'

const COLUMNS = `id, tenant_id, branch_id, run_number, status, description, total_gross, total_paye, total_uif_ee, total_net,
  remarks, gl_journal_id, bank_file_at, created_at,
  period:hr_pay_periods (frequency_id, period_start, period_end, pay_date)`

const readPayRuns = (tenantId: string, branchId: string | null) =>
  readAllPages((from, to) =>
    inScope(backendClient.from('hr_pay_runs').select(COLUMNS).eq('tenant_id', tenantId), branchId)
      .order('created_at', { ascending: false })
      .order('run_number', { ascending: false })
      .order('id')
      .range(from, to),
  )
export type PayRun = Awaited<ReturnType<typeof readPayRuns>>[number]

/** The runs of a store, or with null those of head office, the newest first. */
export const payRunsOf = (tenantId: string, branchId: string | null) => ({
  queryKey: ['hr_pay_runs', tenantId, branchId],
  queryFn: () => readPayRuns(tenantId, branchId),
})

export async function readPayRun(id: string): Promise<PayRun | null> {
  const { data } = await backendClient
    .from('hr_pay_runs')
    .select(COLUMNS)
    .eq('id', id)
    .maybeSingle()
    .throwOnError()
  return data
}

async function readFrequencies(tenantId: string) {
  const { data } = await backendClient
    .from('hr_pay_frequencies')
    .select('id, code, label')
    .eq('tenant_id', tenantId)
    .eq('is_active', true)
    .order('periods_per_year')
    .throwOnError()
  return data
}
export type PayFrequency = Awaited<ReturnType<typeof readFrequencies>>[number]

/** How often people are paid. A company that has never paid anybody gets the usual ones. */
export const payFrequenciesOf = (tenantId: string) => ({
  queryKey: ['hr_pay_frequencies', tenantId],
  async queryFn() {
    const found = await readFrequencies(tenantId)
    if (found.length > 0) return found
    await backendClient.rpc('seed_payroll_defaults', { _tenant_id: tenantId }).throwOnError()
    return readFrequencies(tenantId)
  },
})

/** Whether the tables of a tax year are there: without them nobody is paid. */
export const hasTaxYear = (taxYear: number) => ({
  queryKey: ['hr_tax_years', taxYear],
  async queryFn() {
    const { data } = await backendClient
      .from('hr_tax_years')
      .select('tax_year')
      .eq('tax_year', taxYear)
      .throwOnError()
    return data.length > 0
  },
})

const DAYS: Partial<Record<string, number>> = { weekly: 7, fortnightly: 14, four_weekly: 28 }

/** The last day of a period, as the backend sets it. */
export function periodEnd(frequency: string | undefined, start: string): string {
  const days = DAYS[frequency ?? '']
  if (days) return addDays(start, days - 1)
  const [year, month, date] = start.split('-').map(Number) as [number, number, number]
  // A month that begins on the 31st ends on the last day that the next one has.
  const lastDay = new Date(Date.UTC(year, month + 1, 0)).getUTCDate()
  return addDays(new Date(Date.UTC(year, month, Math.min(date, lastDay))).toISOString().slice(0, 10), -1)
}

/** Where the last run of this kind ended the next one begins: days between them would be paid to nobody. */
export function nextPeriodStart(
  runs: readonly Pick<PayRun, 'status' | 'period'>[],
  frequency: PayFrequency | undefined,
  today = sastDateString(),
): string {
  const ends = runs.flatMap(({ status, period }) =>
    status !== 'cancelled' && period && period.frequency_id === frequency?.id ? period.period_end : [],
  )
  if (ends.length > 0) return addDays(ends.sort().at(-1)!, 1)
  const weekday = new Date(today).getUTCDay()
  return DAYS[frequency?.code ?? ''] ? addDays(today, -((weekday + 6) % 7)) : `${today.slice(0, 8)}01`
}

const fields = z.object({
  frequency_id: z.string().check(z.minLength(1, 'Pick a pay frequency')),
  period_start: z.string().check(z.minLength(1, 'Pick the first day of the period')),
  period_end: z.string().check(z.minLength(1, 'Pick the last day of the period')),
  pay_date: z.string().check(z.minLength(1, 'Pick the pay date')),
  description: z.string().check(z.trim()),
})

export const payRunSchema = (frequencies: readonly PayFrequency[]) =>
  fields.check(({ value, issues }) => {
    const frequency = frequencies.find(({ id }) => id === value.frequency_id)
    const end = value.period_start && periodEnd(frequency?.code, value.period_start)
    if (!frequency || !end || !value.period_end || value.period_end === end) return
    // Salaries, tax and leave are worked out for whole periods.
    const message = `Paid ${frequency.label.toLowerCase()}, these days end on ${day(end)}`
    issues.push({ code: 'custom', path: ['period_end'], input: value, message })
  })

interface Opened {
  run_number: string
  period_end: string
  pay_date: string
}

export const createPayRun =
  (tenantId: string, branchId: string | null) =>
  async ({ id, values }: RecordChange<z.output<typeof fields>>): Promise<Opened> => {
    const { data } = await backendClient
      .rpc('create_pay_run', {
        _id: id,
        _tenant_id: tenantId,
        // The generated type knows no null, which is head office.
        _branch_id: branchId as string,
        _frequency_id: values.frequency_id,
        _period_start: values.period_start,
        _pay_date: values.pay_date,
        _description: values.description,
      })
      .throwOnError()
    return data as unknown as Opened
  }

/** All stores that pay for the same days do so on the same day. */
export const createdText = ({ run_number, period_end, pay_date }: Opened, typedPayDate: string): string =>
  pay_date === typedPayDate
    ? `Created ${run_number}`
    : `Created ${run_number}. Another run has set its period: it ends on ${day(period_end)} and is paid on ${day(pay_date)}.`

export const processPayRun = ({ id }: PayRun) =>
  callServerFunction('payroll-process-run', { pay_run_id: id }, { fallback: 'Failed to process pay run' })

export const processedText = ({ payslip_count, totals }: FunctionReply<'payroll-process-run'>): string =>
  `Processed ${payslip_count} payslip${payslip_count === 1 ? '' : 's'} — Net ${money(totals.net)}`

export async function postPayRun({ id }: PayRun): Promise<string> {
  const { data } = await backendClient.rpc('post_pay_run_to_gl', { _pay_run_id: id }).throwOnError()
  return data
}

export async function cancelPayRun({ id }: PayRun): Promise<void> {
  await backendClient.rpc('cancel_pay_run', { _pay_run_id: id, _has_bank_paid: false }).throwOnError()
}

/** What can be done with a run as it stands. */
export const stepsOf = ({ status, gl_journal_id }: Pick<PayRun, 'status' | 'gl_journal_id'>) => {
  const hasPayslips = status === 'processed' || status === 'paid'
  return {
    isNew: status === 'draft' || status === 'locked',
    hasPayslips,
    process: ['draft', 'locked', 'processed'].includes(status) && !gl_journal_id,
    post: hasPayslips && !gl_journal_id,
    cancel: status !== 'cancelled',
  }
}

export const statusText = ({ status, gl_journal_id }: PayRun): string =>
  gl_journal_id ? `${capitalised(status)}, posted` : capitalised(status)

/** Whether its people wait for their money. */
export const isLate = ({ status, period, gl_journal_id }: PayRun, today = sastDateString()): boolean =>
  // Whoever posts a run without taking the bank's file pays by hand.
  Boolean(period?.pay_date && period.pay_date < today) &&
  !gl_journal_id &&
  !['paid', 'cancelled'].includes(status)

export const remarksOf = ({ remarks }: PayRun) =>
  remarks as unknown as FunctionReply<'payroll-process-run'>['remarks']
