import { Cron } from 'croner'
import { parseScheduleCron } from '../../src/reports/schedules/scheduleCron'
import { addDays, sastDateString } from '../../src/shared/tradingDay'

const DAY_MS = 86_400_000

export interface Clock {
  cron: string
  timezone: string
}

/** Throws where the expression means nothing, or names a time that never comes. */
export function checkClock({ cron, timezone }: Clock): void {
  if (!new Cron(cron, { timezone, mode: '5-part' }).nextRun()) throw new Error('This time never comes.')
}

/**
 * The last time at which a schedule fell due after `since`, or null. After an outage only this one is made up, and nothing
 * that is older than a day: by then nobody waits for it.
 */
export function lastDue({ cron, timezone }: Clock, since: Date, now: Date): Date | null {
  const times = new Cron(cron, { timezone, mode: '5-part' })
  let due: Date | null = null
  let next = times.nextRun(new Date(Math.max(since.getTime(), now.getTime() - DAY_MS)))
  while (next && next <= now) {
    due = next
    next = times.nextRun(next)
  }
  return due
}

/** The days that a mail is about: those that were over when it fell due, since the last one of its kind. */
export function daysOf(cron: string, due: Date, before: Date | null): { from: string; to: string } {
  const today = sastDateString(due)
  const to = addDays(today, -1)
  switch (parseScheduleCron(cron).frequency) {
    case 'daily':
      return { from: to, to }
    case 'weekly':
      return { from: addDays(today, -7), to }
    case 'monthly': {
      const last = addDays(`${today.slice(0, 7)}-01`, -1)
      return { from: `${last.slice(0, 7)}-01`, to: last }
    }
    default: {
      const since = before && sastDateString(before)
      return { from: since && since < to ? since : to, to }
    }
  }
}
