/*
 * Moves the clock of the whole process, the embedded database with it: a month takes a minute, and every invoice, mail and
 * day end has its own date. Import it before everything that keeps `Date`.
 */
import { writeFileSync } from 'node:fs'

/**
 * Names the file from which libfaketime reads the clock of a Postgres server that was started with it. Any other server keeps
 * the real time, and this drill stays with the embedded one.
 */
export const SERVER_CLOCK = 'FAKETIME_TIMESTAMP_FILE'

const RealDate = Date
let aheadBy = 0

globalThis.Date = class MovedDate extends RealDate {
  constructor(...args: unknown[]) {
    super(...((args.length > 0 ? args : [MovedDate.now()]) as [number]))
  }

  static override now(): number {
    return RealDate.now() + aheadBy
  }
} as DateConstructor

export type Day = `${number}-${number}-${number}`

const timeOf = (day: Day, hour = 0) => RealDate.parse(`${day}T00:00:00+02:00`) + hour * 3_600_000

function moveTo(time: number): void {
  aheadBy = time - RealDate.now()
  const file = process.env[SERVER_CLOCK]
  if (file) writeFileSync(file, `${aheadBy < 0 ? '' : '+'}${Math.round(aheadBy / 1000)}`)
}

/** Early in the morning, by the shop's clock. */
export const beginAt = (day: Day) => moveTo(timeOf(day, 6))

/** Unless it is later already. */
export function waitUntil(day: Day, hour: number): void {
  const time = timeOf(day, hour)
  if (time > Date.now()) moveTo(time)
}

export const dayAfter = (day: Day, days = 1) =>
  new RealDate(RealDate.parse(day) + days * 86_400_000).toISOString().slice(0, 10) as Day

/** First and last day. After February a new financial year begins. */
export function monthOf(seed: number): [Day, Day] {
  const first = (month: number) =>
    new RealDate(RealDate.UTC(2028, month, 1)).toISOString().slice(0, 10) as Day
  return [first(seed % 12), dayAfter(first((seed % 12) + 1), -1)]
}
