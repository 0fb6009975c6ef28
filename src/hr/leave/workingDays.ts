const DAY_MS = 86_400_000

/** Mondays to Fridays, both ends included. The backend counts the same when the request arrives. */
export function countWorkingDays(start: string, end: string): number {
  if (!start || !end) return 0
  let days = 0
  for (let at = Date.parse(start); at <= Date.parse(end); at += DAY_MS) {
    if (new Date(at).getUTCDay() % 6) days++
  }
  return days
}
