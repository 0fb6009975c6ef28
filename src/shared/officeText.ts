import { sastClock, sastDateString, sastTimeString } from './tradingDay'

/**
 * Figures and days on screens, those of tills too. They are the same in every browser: for one country, browsers
 * write amounts with a comma or with a point, and the same amount in a list and in a field must look alike. Files,
 * paper and charts have forms of their own.
 */

const NOTHING = '—'
const SPACE = '\u00a0'
const MINUS = '\u2212'
export const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']

type Figure = number | null | undefined

function signed(value: Figure, decimals: number, prefix = ''): string {
  if (typeof value !== 'number' || !Number.isFinite(value)) return NOTHING
  const [whole = '', fraction] = Math.abs(value).toFixed(decimals).split('.')
  const digits = whole.replace(/\B(?=(\d{3})+$)/g, SPACE) + (fraction ? `.${fraction}` : '')
  return (value < 0 && /[1-9]/.test(digits) ? MINUS : '') + prefix + digits
}

/** R1 234.50 */
export const money = (amount: Figure): string => signed(amount, 2, 'R')

/** 1 234 */
export const count = (number: Figure): string => signed(number, 0)

/** 1 234.5, with as many of two decimals as it has. */
export function figure(number: number): string {
  const decimals = String(Number(number.toFixed(2))).split('.')[1]?.length ?? 0
  return signed(number, decimals)
}

/** 1 234.50 h */
export const hours = (worked: Figure): string => `${signed(worked, 2)} h`

/** 12.5% */
export function percent(share: Figure): string {
  const text = signed(share, 1)
  return text === NOTHING ? text : `${text}%`
}

/** +4.2%: what is above or below something always has its sign. */
export function difference(share: Figure): string {
  const text = percent(share)
  return text === NOTHING || text.startsWith(MINUS) ? text : `+${text}`
}

/** After nothing there is no change to speak of. */
export const change = (now: number, before: number): string => difference((now / before - 1) * 100)

type Moment = string | number | Date | null | undefined

/** 16 Jan 2027, of a day or of a moment in it. */
export function day(at: Moment): string {
  if (!at || Number.isNaN(new Date(at).getTime())) return NOTHING
  const isDay = typeof at === 'string' && at.length === 10
  const [year, month, date] = (isDay ? at : sastDateString(at)).split('-').map(Number)
  return `${date} ${MONTHS[month! - 1]} ${year}`
}

const MONTH = new Intl.DateTimeFormat('en-ZA', { month: 'long', year: 'numeric', timeZone: 'UTC' })

/** January 2027, of a day in it or of "2027-01". */
export const monthName = (of: string): string => MONTH.format(new Date(of))

/** 16 Jan 2027, 15:00:42, where several things happen in a minute. */
export function dateTimeToTheSecond(at: Moment): string {
  const date = day(at)
  return date === NOTHING ? date : `${date}, ${sastClock(at!).slice(11, 19)}`
}

/** 16 Jan 2027, 15:00 */
export function dateTime(at: Moment): string {
  const date = day(at)
  return date === NOTHING ? date : `${date}, ${sastTimeString(at!)}`
}
