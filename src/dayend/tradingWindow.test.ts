/*
 * Pins down how long a branch may trade since its last cash-up and which days count as missed.
 * Each case hands in closures, the start of a shift and a fixed time, so nothing hangs on the
 * clock of the machine. evaluateTradingWindow is asked for level, window start and missed days;
 * getMissedDayPlan also gets the sales and says whether somebody has to decide.
 */
import { describe, expect, it } from 'vitest'
import { evaluateTradingWindow, formatHoursOpen, getMissedDayPlan } from './tradingWindow'

const closure = (trading_date: string, closed_at: string) => ({ trading_date, closed_at })

describe('the open trading window', () => {
  // The hours run from the close at 20:00, not from the shift that began at 15:00. Exactly 20
  // hours are still ok and exactly 24 still a soft warning; six minutes more tip each over.
  it.each([
    ['2024-03-05T15:00:00Z', 'ok', []],
    ['2024-03-05T16:00:00Z', 'ok', []],
    ['2024-03-05T16:06:00Z', 'soft-warn', []],
    ['2024-03-05T20:00:00Z', 'soft-warn', []],
    ['2024-03-05T20:06:00Z', 'hard-lock', []],
    // Midnight of the branch is 22:00 UTC: from then on the 5th is a missed day.
    ['2024-03-05T22:00:00Z', 'hard-lock', ['2024-03-05']],
    ['2024-03-07T22:00:00Z', 'manager-override', ['2024-03-05', '2024-03-06', '2024-03-07']],
  ])('closed on the 4th at 20:00 UTC, at %s: %s', (now, level, missedDays) => {
    const closures = [closure('2024-03-04', '2024-03-04T20:00:00Z')]
    // The shift runs on through the close.
    const status = evaluateTradingWindow(closures, '2024-03-04T15:00:00Z', new Date(now))
    expect(status).toMatchObject({ level, missedDays })
  })

  it('starts at the end of the day that was closed after midnight, and misses nothing', () => {
    const closures = [closure('2024-03-04', '2024-03-05T00:30:00Z')]
    const status = evaluateTradingWindow(closures, null, new Date('2024-03-05T06:00:00Z'))
    // The close at 00:30 UTC is 02:30 at the branch, already the 5th. The window starts at the
    // last millisecond of the 4th instead, so the 5th isn't taken for closed.
    expect(status).toMatchObject({ windowStartAt: '2024-03-04T21:59:59.999Z', missedDays: [], level: 'ok' })
  })

  it('takes the newest closure by time, however it is written, and skips days closed out of order', () => {
    const closures = [
      closure('2024-03-02', '2024-03-02T19:00:00.000Z'),
      closure('2024-03-01', '2024-03-01T23:30:00+02:00'),
      closure('2024-03-04', '2024-03-04T19:00:00+00:00'),
    ]
    // 23:30+02:00 is 21:30 UTC on the 1st, so the closure of the 2nd is the newest although it
    // stands first. The 5th is still running and isn't missed.
    const status = evaluateTradingWindow(closures.slice(0, 2), null, new Date('2024-03-05T10:00:00Z'))
    expect(status.missedDays).toEqual(['2024-03-03', '2024-03-04'])
    expect(status.message).toBe(
      '2 previous trading days (2024-03-03, 2024-03-04) have no cash-up. Run the missed day-end before continuing.',
    )
    // The 3rd has no closure, but a later day was closed, so it is no longer asked for.
    expect(evaluateTradingWindow(closures, null, new Date('2024-03-05T10:00:00Z')).missedDays).toEqual([])
  })

  it('counts a reopened day as not closed', () => {
    const closures = [
      closure('2024-03-03', '2024-03-03T19:00:00Z'),
      { ...closure('2024-03-04', '2024-03-04T19:00:00Z'), status: 'reopened' },
    ]
    expect(evaluateTradingWindow(closures, null, new Date('2024-03-05T06:00:00Z')).missedDays).toEqual([
      '2024-03-04',
    ])
  })

  it('leaves days out on which the branch is closed, with their hours', () => {
    const saturday = [closure('2024-03-02', '2024-03-02T18:00:00Z')]
    const monday = new Date('2024-03-04T06:05:00Z')
    const isSunday = (date: string) => date === '2024-03-03'
    // Monday 06:05 is 36 hours after Saturday's close, yet the closed Sunday must not force a
    // decision, whether a shift has begun or not.
    for (const shift of [null, '2024-03-04T06:00:00Z']) {
      expect(getMissedDayPlan(saturday, [], shift, monday, isSunday)).toMatchObject({
        requiresDecision: false,
        missedDates: [],
      })
    }
    // Dinner after an early close.
    const early = [closure('2024-03-03', '2024-03-03T13:00:00Z')]
    const lunch = [{ total_amount: 10, created_at: '2024-03-04T10:00:00Z' }]
    // The close is 27 hours back, but the age counts from the first sale at 10:00, which makes 6.
    expect(getMissedDayPlan(early, lunch, null, new Date('2024-03-04T16:00:00Z'))).toMatchObject({
      requiresDecision: false,
      windowAgeHours: 6,
    })
  })

  it('stays usable with a clock that runs behind the last closure', () => {
    const closures = [closure('2024-03-04', '2024-03-04T19:00:00Z')]
    // The clock is two hours behind the closure; the hours stop at 0 and don't go negative.
    const status = evaluateTradingWindow(closures, null, new Date('2024-03-04T17:00:00Z'))
    expect(status).toMatchObject({ hoursOpen: 0, missedDays: [], level: 'ok' })
  })

  it('asks for a decision only where something was sold or closed before', () => {
    const now = new Date('2024-03-05T06:00:00Z')
    const sales = [{ total_amount: 0.1 }, { total_amount: '0.2' }, { total_amount: null }]
    // From 1 January to 4 March there are 64 days, but the list ends at 60. With no sale and no
    // closure nobody is asked.
    expect(getMissedDayPlan([], [], '2024-01-01T06:00:00Z', now)).toMatchObject({
      requiresDecision: false,
      missedDates: { length: 60 },
    })
    // A plain sum of 0.1 and 0.2 gives 0.30000000000000004, so the value must come back rounded.
    // The text amount is added as a number, and the sale without an amount counts as a sale worth
    // 0.
    expect(getMissedDayPlan([], sales, '2024-03-04T06:00:00Z', now)).toMatchObject({
      requiresDecision: true,
      combinedSalesCount: 3,
      combinedSalesValue: 0.3,
    })
  })

  // 1.9999 hours round to 60 minutes, which must carry over into the next hour and not read "1h
  // 60m".
  it.each([
    [20.5, '20h 30m'],
    [1.9999, '2h 0m'],
    [0, '0h'],
    [-3, '0h'],
    [Number.NaN, '0h'],
  ])('writes %s hours as %s', (hours, text) => {
    expect(formatHoursOpen(hours)).toBe(text)
  })
})
