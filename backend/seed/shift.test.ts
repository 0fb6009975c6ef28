/*
 * Tries shiftTimes on a small table in a temporary database, with one column or trigger for each
 * thing that could go wrong.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Database } from '../db/database'
import { openTemporary } from '../db/folder'
import { shiftTimes } from './shift'

let db: Database
beforeAll(async () => {
  db = await openTemporary()
})
afterAll(() => db.close())

it('moves days and moments together, past unique days, triggers and birthdays', async () => {
  // The days follow one another, so each row moves onto a day that the next one still holds.
  await db.exec(`
    create table closings (
      day date unique, closed_at timestamptz, year integer generated always as (extract(year from day)) stored,
      date_of_birth date);
    create function refuse() returns trigger language plpgsql as $$ begin raise 'closed days stay'; end $$;
    create trigger refuse before update on closings for each row execute function refuse();
    insert into closings (day, closed_at, date_of_birth)
      select day, day + interval '21 hours', date '1990-02-28'
      from generate_series(date '2026-12-30', date '2027-01-01', interval '1 day') day;
  `)
  await db.transaction((sql) => shiftTimes(sql, 1))
  const { rows } = await db.query(
    'select day, closed_at - day as after_midnight, year, date_of_birth from closings order by day',
  )
  // The generated year follows its day across New Year, the closing hour stays at 21:00, and the
  // birthday does not move.
  expect(rows).toEqual(
    [
      ['2026-12-31', 2026],
      ['2027-01-01', 2027],
      ['2027-01-02', 2027],
    ].map(([day, year]) => ({
      day,
      after_midnight: '21:00:00',
      year,
      date_of_birth: '1990-02-28',
    })),
  )
  // Proves that triggers fire again afterwards; a session left in replica mode would let this
  // update through.
  await expect(db.exec('update closings set day = day')).rejects.toThrow('closed days stay')
})
