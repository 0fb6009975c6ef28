const pad = (part: string | number, length = 2) => String(part).padStart(length, '0')

function asDay(year: string, month: string, day: string): string | null {
  const text = `${pad(year, 4)}-${pad(month)}-${pad(day)}`
  const date = new Date(`${text}T00:00:00Z`)
  // A 31st of June would silently become the 1st of July.
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(text) ? text : null
}

/** The day ("YYYY-MM-DD") that a typed text means: year first, or day first as people write it here. */
export function readDay(text: string): string | null {
  const yearFirst =
    /^\s*(\d{4})[-/. ](\d{1,2})[-/. ](\d{1,2})\s*$/.exec(text) ?? /^\s*(\d{4})(\d{2})(\d{2})\s*$/.exec(text)
  if (yearFirst) return asDay(yearFirst[1]!, yearFirst[2]!, yearFirst[3]!)
  const dayFirst = /^\s*(\d{1,2})[-/. ](\d{1,2})[-/. ](\d{4})\s*$/.exec(text)
  return dayFirst ? asDay(dayFirst[3]!, dayFirst[2]!, dayFirst[1]!) : null
}

/** Calendars work with the local midnight of a day. */
export function dayToDate(day: string): Date {
  const [year, month, date] = day.split('-').map(Number)
  return new Date(year!, month! - 1, date)
}

export function dateToDay(date: Date): string {
  return `${pad(date.getFullYear(), 4)}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`
}
