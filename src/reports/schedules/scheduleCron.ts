/** When a schedule runs, as its form says it. */
export interface ScheduleTimes {
  frequency: 'daily' | 'weekly' | 'monthly' | 'custom'
  /** "07:00" */
  time: string
  /** 0 is Sunday. */
  weekday: string
  monthDay: string
  custom: string
}

export const WEEKDAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']

export const USUAL_TIMES: ScheduleTimes = {
  frequency: 'daily',
  time: '07:00',
  weekday: '1',
  monthDay: '1',
  custom: '0 7 * * *',
}

export function buildScheduleCron({ frequency, time, weekday, monthDay, custom }: ScheduleTimes): string {
  if (frequency === 'custom') return custom.trim()
  const [hour, minute] = time.split(':').map(Number)
  const days = { daily: '* * *', weekly: `* * ${weekday}`, monthly: `${monthDay} * *` }
  return `${minute} ${hour} ${days[frequency]}`
}

export const USUAL_TIMEZONE = 'Africa/Johannesburg'

const padded = (field: string) => field.padStart(2, '0')

/** What the form shows of a stored expression. Fields that it doesn't speak of keep what they had. */
export function parseScheduleCron(cron: string | null, times = USUAL_TIMES): ScheduleTimes {
  const fields = (cron ?? '').trim().split(/\s+/)
  const [minute = '', hour = '', day, month, weekday = ''] = fields
  const custom: ScheduleTimes = { ...times, frequency: 'custom', custom: cron ?? '' }
  if (fields.length !== 5 || !/^\d+$/.test(minute) || !/^\d+$/.test(hour) || month !== '*') return custom
  const known = { ...times, time: `${padded(hour)}:${padded(minute)}` }
  if (day === '*' && weekday === '*') return { ...known, frequency: 'daily' }
  if (day === '*' && /^[0-6]$/.test(weekday)) return { ...known, frequency: 'weekly', weekday }
  if (/^\d+$/.test(day!) && weekday === '*') return { ...known, frequency: 'monthly', monthDay: day! }
  return custom
}

/** For whoever reads no cron. What the form can't say either stays as it is. */
export function timesInWords(cron: string, timezone: string): string {
  const times = wordsOf(cron)
  return timezone === USUAL_TIMEZONE ? times : `${times} (${timezone})`
}

function wordsOf(cron: string): string {
  const { frequency, time, weekday, monthDay } = parseScheduleCron(cron)
  switch (frequency) {
    case 'daily':
      return `Daily, ${time}`
    case 'weekly':
      return `${WEEKDAYS[Number(weekday)]}s, ${time}`
    case 'monthly':
      return `Monthly on day ${monthDay}, ${time}`
    default:
      return cron
  }
}
