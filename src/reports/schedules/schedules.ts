import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { isEmailAddress } from '@/shared/emailAddress'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { buildScheduleCron, USUAL_TIMEZONE } from './scheduleCron'

/** Where the page is open. A branch sees its own schedules, and those of the company. */
export interface SchedulePlace {
  tenantId: string
  branchId: string | undefined
}

export const schedulesOf =
  ({ tenantId, branchId }: SchedulePlace) =>
  () => {
    const query = backendClient
      .from('bi_report_schedules')
      .select('*, branch:branches(name)')
      .eq('customer_id', tenantId)
    return branchId ? query.or(`branch_id.is.null,branch_id.eq.${branchId}`) : query
  }

/** All of a company, for who looks whether they run. */
export const everyScheduleOf = (tenantId: string) => ({
  queryKey: ['bi_report_schedules', 'status', tenantId],
  async queryFn() {
    const { data } = await schedulesOf({ tenantId, branchId: undefined })()
      .order('created_at', { ascending: false })
      .throwOnError()
    return data
  },
})

export type Schedule = RowOf<ReturnType<typeof schedulesOf>>

export const TIMEZONES = [
  { value: USUAL_TIMEZONE, label: `${USUAL_TIMEZONE} (SAST)` },
  ...['UTC', 'Europe/London', 'Africa/Lagos', 'Africa/Cairo', 'America/New_York'].map((value) => ({
    value,
    label: value,
  })),
]

/** Addresses as people paste them. */
export const addressesIn = (text: string): string[] => [
  ...new Set(
    text
      .split(/[\s,;]+/)
      .filter(Boolean)
      .map((address) => address.toLowerCase()),
  ),
]

/** Names those that can't be reached. */
export const wrongAddresses = (addresses: readonly string[]): string | undefined => {
  const wrong = addresses.filter((address) => !isEmailAddress(address))
  return wrong.length > 0 ? `Invalid: ${wrong.join(', ')}` : undefined
}

const onlyAddresses = z.refine<string>((text) => !wrongAddresses(addressesIn(text)), {
  error: ({ input }) => wrongAddresses(addressesIn(String(input))),
})

const scheduleFields = z.object({
  report_key: z.string().check(z.minLength(1, 'Choose a report')),
  branch_id: z.string(),
  frequency: z.enum(['daily', 'weekly', 'monthly', 'custom']),
  time: z.string(),
  weekday: z.string(),
  monthDay: z.string(),
  custom: z.string(),
  timezone: z.string(),
  name: z.string(),
  groups: z.array(z.string()),
  addresses: z.string().check(onlyAddresses),
})

export const scheduleSchema = scheduleFields.check(
  z.refine(({ groups, addresses }) => groups.length > 0 || addressesIn(addresses).length > 0, {
    path: ['addresses'],
    error: 'Add at least one recipient or recipient group',
  }),
)

export type ScheduleValues = z.output<typeof scheduleSchema>

export const saveSchedule =
  (tenantId: string) =>
  ({ id, isNew, values, seen }: RecordChange<ScheduleValues>) =>
    callServerFunction('save-report-schedule', {
      id,
      isNew,
      customerId: tenantId,
      branchId: values.branch_id || null,
      seenBranchId: (seen.branch_id ?? values.branch_id) || null,
      name: values.name || null,
      reportKey: values.report_key,
      cron: buildScheduleCron(values),
      timezone: values.timezone,
      recipients: addressesIn(values.addresses),
      groupIds: values.groups,
    })

export const sendNow = (id: string) =>
  callServerFunction('run-report-schedules', { schedule_id: id, force: true })

export const groupListOf = (tenantId: string) => ({
  queryKey: ['bi_report_recipient_groups', tenantId],
  async queryFn() {
    const { data } = await backendClient
      .from('bi_report_recipient_groups')
      .select('*')
      .eq('customer_id', tenantId)
      .order('name')
      .throwOnError()
    return data
  },
})

export type RecipientGroup = Awaited<ReturnType<ReturnType<typeof groupListOf>['queryFn']>>[number]

export interface RecipientResult {
  email: string
  status: string
  error?: string
  message_id?: string
}

/** What went out lately, the newest first. */
export const runsOf = (tenantId: string) => ({
  queryKey: ['bi_report_schedule_runs', tenantId],
  async queryFn() {
    const { data } = await backendClient
      .from('bi_report_schedule_runs')
      .select('*')
      .eq('customer_id', tenantId)
      .order('started_at', { ascending: false })
      .limit(100)
      .throwOnError()
    return data.map((run) => ({
      ...run,
      results: (run.recipient_results ?? []) as unknown as RecipientResult[],
    }))
  },
})

export type Run = Awaited<ReturnType<ReturnType<typeof runsOf>['queryFn']>>[number]

const DAY_MS = 86_400_000

/** By outcome, over the last 24 hours. */
export function lastDay(runs: readonly Run[], now = Date.now()) {
  const recent = runs.filter(({ started_at }) => now - Date.parse(started_at) < DAY_MS)
  const count = (...outcomes: string[]) => recent.filter(({ status }) => outcomes.includes(status)).length
  return {
    runs: recent.length,
    success: count('success', 'sent'),
    partial: count('partial'),
    failed: count('failed', 'error'),
  }
}
