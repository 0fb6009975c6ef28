/*
 * Plays days of trading through internal.watch_terminals on an invented clock and checks which
 * tills it reports as missed. Reports go in by beat and shifts by openShift, watch looks at them
 * as of a given moment, and missed reads the outcome from terminal_heartbeats. The tests share one
 * database and company, so the second clears the heartbeats to keep the tills of the first out of
 * its results.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Database } from '../db/database'
import { insert, openSchema } from './openSchema'

let db: Database
let company: string
beforeAll(async () => {
  db = await openSchema()
  company = await insert(db, 'customers', { name: 'Corner Shops', code: 'CS' })
})
afterAll(() => db.close())

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
/**
 * Reads the text as local time at +02:00, which is why the loop adds two hours before it takes an
 * hour or a date from UTC.
 */
const moment = (text: string) => Date.parse(`${text}+02:00`)
const text = (at: number) => new Date(at).toISOString()

/**
 * No terminal is inserted here: one exists once branch and schedule are in. The keys of the result
 * are column names, since openShift spreads them into its insert.
 */
async function openShop(code: string, schedule: object = {}) {
  const branch_id = await insert(db, 'branches', { customer_id: company, name: code, code })
  await insert(db, 'branch_trading_schedules', { branch_id, ...schedule })
  const { rows } = await db.query<{ id: string }>('select id from terminals where branch_id = $1', [
    branch_id,
  ])
  return { branch_id, terminal_id: rows[0]!.id }
}
type Shop = Awaited<ReturnType<typeof openShop>>

const beat = ({ terminal_id, branch_id }: Shop, at: number) =>
  db.query(
    `insert into terminal_heartbeats (terminal_id, branch_id, customer_id, status, is_online, updated_at)
     values ($1, $2, $3, 'healthy', true, $4)
     on conflict (terminal_id) do update set
       is_online = true, offline_since = null, offline_alert_level = 'none', updated_at = excluded.updated_at`,
    [terminal_id, branch_id, company, text(at)],
  )
const openShift = (shop: Shop, at: number) =>
  insert(db, 'cash_register_sessions', { ...shop, opened_at: text(at) })
const closeShifts = (shop: Shop) =>
  db.query(`update cash_register_sessions set status = 'closed' where terminal_id = $1`, [shop.terminal_id])
const watch = (at: number) => db.query('select internal.watch_terminals($1)', [text(at)])
const missed = async () =>
  (
    await db.query<Record<string, string>>(
      `select name, offline_alert_level as level, is_online from terminal_heartbeats
       join branches on branches.id = branch_id where offline_since is not null order by name`,
    )
  ).rows

it('misses no till in a week of nights, closed days, lost reports and an outage, but one that is cut off', async () => {
  // Weekday 0 is Sunday. The second range is blank and must neither close the shop nor disturb the
  // watch.
  const closed = {
    closed_weekdays: [0],
    closed_dates: ['2027-01-13'],
    closed_ranges: JSON.stringify([
      { from: '2027-01-15', to: '2027-01-16' },
      { from: '', to: null },
    ]),
  }
  const everyDay = await openShop('Every day')
  const shops = [everyDay, await openShop('Closed at times', closed)]
  const isClosed = (shop: Shop, at: number) =>
    shop !== everyDay && /-(10|13|15|16|17)T/.test(text(at + 2 * HOUR_MS))
  const isAway = (at: number) => at >= moment('2027-01-14T11:00') && at < moment('2027-01-14T16:00')
  const [morning, evening] = [8, 18]
  const next = new Map<Shop, number>()
  let reports = 0
  const alarms: unknown[] = []
  const cutOff = moment('2027-01-18T18:00')
  for (let at = moment('2027-01-11T07:00'); at <= cutOff; at += 5 * MINUTE_MS) {
    const hour = new Date(at + 2 * HOUR_MS).getUTCHours()
    // The watch looks before the tills report. When the outage ends it therefore finds reports
    // more than five hours old, and must still raise nothing.
    if (!isAway(at)) await watch(at)
    alarms.push(...(await missed()))
    for (const shop of shops) {
      // At the last step, 18:00 on Monday, the shops stay open, so both have a shift when the
      // reports stop.
      if (isClosed(shop, at) || hour < morning || (hour >= evening && at < cutOff)) {
        if (next.delete(shop)) await closeShifts(shop)
        continue
      }
      if (!next.has(shop)) await openShift(shop, at)
      if ((next.get(shop) ?? 0) > at) continue
      // Outside the outage one report in twenty is lost and tried again after 5 minutes instead of
      // 25, so a healthy till can be silent for 30.
      const isLost = isAway(at) || ++reports % 20 === 0
      next.set(shop, at + (isLost ? 5 : 25) * MINUTE_MS)
      if (!isLost) await beat(shop, at)
    }
  }
  expect(reports).toBeGreaterThan(200)
  expect(alarms).toEqual([])

  // Both tills fall silent now, but only the first still has an open shift, and it alone is
  // missed.
  await closeShifts(shops[1]!)
  for (let at = cutOff; at <= cutOff + 4 * HOUR_MS; at += 5 * MINUTE_MS) await watch(at)
  expect(await missed()).toEqual([{ name: 'Every day', level: 'warn', is_online: false }])
}, 60_000)

it('misses a closed till after a whole trading day, ever louder, until it reports or leaves service', async () => {
  await db.query('delete from terminal_heartbeats')
  const [till, sunday] = [await openShop('Spare'), await openShop('Weekend', { closed_weekdays: [0, 6] })]
  // A Friday evening.
  const lastSign = moment('2027-02-05T18:00')
  for (const shop of [till, sunday]) await beat(shop, lastSign)
  let looked = lastSign
  // Goes on in steps of ten minutes from where the last call stopped, so the hours, counted from
  // Friday 18:00, must grow from call to call.
  async function level(hours: number) {
    for (; looked <= lastSign + hours * HOUR_MS; looked += 10 * MINUTE_MS) await watch(looked)
    return (await missed()).map(({ name, level }) => `${name}: ${level}`)
  }
  // 29 hours end on Saturday at 23:00, 31 on Sunday at 01:00, when Spare has let a whole trading
  // day pass.
  expect(await level(29)).toEqual([])
  expect(await level(31)).toEqual(['Spare: alert'])
  expect(await level(72)).toEqual(['Spare: critical'])
  // Until Tuesday has begun, the other shop has traded on no whole day.
  expect(await level(77)).toEqual(['Spare: critical'])
  await db.query('update terminals set is_active = false where id = $1', [till.terminal_id])
  // 79 hours reach Tuesday 01:00: Weekend, shut on Saturday and Sunday, has now missed Monday.
  expect(await level(79)).toEqual(['Weekend: critical'])
  await beat(sunday, lastSign + 79 * HOUR_MS)
  expect(await level(80)).toEqual([])
})
