import { backendClient } from '@/core/backendClient'
import type { RowOf } from '@/ui/dataTable/DataTable'

export interface Job {
  id: string
  name: string
  /** As the scheduler of a hosted project has it. A local start counts in minutes. */
  schedule?: string
  every_minutes?: number
  active: boolean
  /** Each run is paid for twice, as the database's work and as a call of a server function. */
  calls_function: boolean
  runs: number
  failures: number
  avg_ms: number | null
}

export interface TableUsage {
  id: string
  /** Null until the database has estimated them. */
  rows: number | null
  bytes: number
  writes_day: number
  writes_hour: number
  last_write: string | null
}

export interface SystemAi {
  id: string
  calls: number
  units: number
  last_call: string
}

export interface CloudUsage {
  at: string
  database_bytes: number
  ai: { calls: number; units: number; last_call: string | null }
  system_ai: SystemAi[]
  jobs: Job[]
  /** Null before anybody has looked. */
  writes_since: string | null
  tables: TableUsage[]
}

export const cloudUsage = {
  queryKey: ['cloud-usage'],
  async queryFn() {
    const { data } = await backendClient.rpc('cloud_usage_figures').throwOnError()
    return data as unknown as CloudUsage
  },
}

const BYTE_UNITS = ['B', 'KB', 'MB', 'GB', 'TB']

export function formatBytes(bytes: number): string {
  let [value, unit] = [bytes, 0]
  // What would be written as 1000.00 is one of the next.
  while (value >= (unit === 0 ? 1000 : 999.995) && unit < BYTE_UNITS.length - 1) {
    value /= 1000
    unit++
  }
  return `${value.toFixed(unit === 0 ? 0 : 2)} ${BYTE_UNITS[unit]}`
}

const DAY_MINUTES = 1440
const DAY_SECONDS = 86_400

/** How many of so many minutes or hours a field of a schedule names: "*", "5", "1,2", "8-17", each with a step or without. */
function named(field: string, size: number): number {
  const places = new Set<number>()
  for (const part of field.split(',')) {
    const [range = '', step] = part.split('/')
    const [first, last] = range === '*' ? [0, size - 1] : range.split('-').map(Number)
    const end = last ?? (step ? size - 1 : first!)
    for (let place = first!; place <= end; place += Number(step ?? 1) || size) places.add(place)
  }
  return places.size
}

/** Of a day on which the job runs at all. */
export function runsPerDay({ schedule, every_minutes }: Pick<Job, 'schedule' | 'every_minutes'>): number {
  if (every_minutes) return Math.round(DAY_MINUTES / every_minutes)
  const seconds = /^(\d+) seconds?$/.exec(schedule ?? '')
  if (seconds) return Math.round(DAY_SECONDS / Number(seconds[1]))
  const [minute = '', hour = ''] = (schedule ?? '').trim().split(/\s+/)
  return named(minute, 60) * named(hour, 24)
}

const MANY_RUNS = { high: 288, medium: 24 }
const MANY_WRITES = { high: 10_000, medium: 1000 }

export function jobLoad(job: Job): string {
  const runs = runsPerDay(job)
  if (!job.active) return 'Inactive'
  return runs >= MANY_RUNS.high ? 'High' : runs >= MANY_RUNS.medium ? 'Medium' : 'Low'
}

export const writeLoad = ({ writes_day }: Pick<TableUsage, 'writes_day'>): string =>
  writes_day > MANY_WRITES.high ? 'High' : writes_day > MANY_WRITES.medium ? 'Medium' : 'Low'

export function perMinute(writesAnHour: number): string {
  const rate = writesAnHour / 60
  return rate === 0 ? '—' : rate.toFixed(rate >= 1 ? 1 : 2)
}

const MANY_CALLS_A_DAY = 1000

/** Jobs that stay within the database may run each minute: that is how prices fall due on time. */
export const busiestCaller = (jobs: readonly Job[]): Job | undefined =>
  jobs
    .filter((job) => job.calls_function && job.runs > MANY_CALLS_A_DAY)
    .toSorted((a, b) => b.runs - a.runs)[0]

export const QUESTION_DAYS = 90
const DAY_MS = DAY_SECONDS * 1000

const helpQuestions = (since: string) =>
  backendClient
    .from('zippie_help_logs')
    .select(
      'id, created_at, page_context, question, tenant:customers(name), person:profiles(full_name, email)',
    )
    .gte('created_at', since)

export function helpQuestionsSince() {
  const since = new Date(Date.now() - QUESTION_DAYS * DAY_MS).toISOString()
  return () => helpQuestions(since)
}

export type HelpQuestion = RowOf<ReturnType<typeof helpQuestionsSince>>
