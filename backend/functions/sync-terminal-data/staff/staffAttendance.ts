import { z } from 'zod'
import type { Sql } from '../../../db/database'
import { Refusal } from '../../runtime/define'
import type { Place } from '../../runtime/terminals'
import { type ActionCall, terminalAction } from '../action'
import { jsonRows } from '../rows'
import { type TillStaff, tryCode } from './staffCode'

const RECENT_ROWS = 8
/** Nobody works longer; whoever is still clocked in then forgot to clock out. */
const LONGEST_SHIFT = '16 hours'

interface Attendance {
  id: string
  full_name: string | null
  clock_in: string
  clock_out: string | null
  status: 'clocked_in' | 'clocked_out'
}

interface StaffOnShift {
  id: string
  full_name: string | null
  avatar_url: string | null
  clock_in: string
}

/** What came of a code at the clock. */
type ClockResult =
  | { outcome: 'unknown_code' }
  | { outcome: 'not_clocked_in'; name: string }
  | { outcome: 'clocked_in' | 'already_clocked_in'; name: string; at: string }
  | { outcome: 'clocked_out'; name: string; hours: number }

/**
 * The clock beside the till, and the one on the page of whoever is signed in, which needs no code and is his alone. Both run
 * on the server's time: a device with a wrong clock must not change anybody's hours.
 */
export default terminalAction({
  openToStaff: true,
  fields: z.object({
    clock: z
      .object({
        code: z.string().trim().min(1).optional(),
        direction: z.enum(['in', 'out']),
        /** By itself, after a drawer was counted: whoever has another one open goes on working. */
        unlessAtOtherTill: z.boolean().optional(),
      })
      .optional(),
  }),
  async run({ fields: { clock }, ...call }) {
    const { sql, place } = call
    if (!place.terminalId) return ownClock(call, clock?.direction)
    let result: ClockResult | null = null
    if (clock) {
      if (!clock.code) throw new Refusal('Enter your code.', { code: 'INVALID' })
      const person = await tryCode(call, clock.code)
      if (!person) result = { outcome: 'unknown_code' }
      else if (!clock.unlessAtOtherTill || !(await isAtOtherTill(sql, place, person)))
        result =
          clock.direction === 'in' ? await clockIn(sql, place, person) : await clockOut(sql, place, person)
    }
    return {
      result,
      recent: await recentShifts(sql, place),
      onShift: await staffOnShift(sql, place),
      openShift: null,
    }
  },
})

/** `openShift` is the caller's own, at whichever branch he began it. */
async function ownClock({ sql, place, caller }: Call, direction: 'in' | 'out' | undefined) {
  const { rows } = await sql.query<Somebody>('select id, full_name from profiles where id = $1', [
    caller.userId ?? null,
  ])
  const [person] = rows
  if (!person) throw new Refusal('Please sign in to clock in or out.', { code: 'NO_TERMINAL' })
  const result =
    direction === 'in'
      ? await clockIn(sql, place, person)
      : direction === 'out'
        ? await clockOut(sql, place, person)
        : null
  return { result, recent: [], onShift: [], openShift: (await openShift(sql, place, person)) ?? null }
}

type Somebody = Pick<TillStaff, 'id' | 'full_name'>
type Call = Pick<ActionCall<unknown>, 'sql' | 'place' | 'caller'>

const nameOf = ({ full_name }: Somebody) => full_name || 'Staff'

async function clockIn(sql: Sql, place: Place, person: Somebody): Promise<ClockResult> {
  const name = nameOf(person)
  const open = await openShift(sql, place, person)
  if (open) return { outcome: 'already_clocked_in', name, at: open.clockIn }
  const { rows } = await sql.query<{ at: string }>(
    `insert into staff_attendance (tenant_id, branch_id, user_id) values ($1, $2, $3)
     returning to_json(clock_in) #>> '{}' as at`,
    [place.tenantId, place.branchId, person.id],
  )
  return { outcome: 'clocked_in', name, at: rows[0]!.at }
}

async function isAtOtherTill(sql: Sql, { tenantId, terminalId }: Place, { id }: Somebody): Promise<boolean> {
  const { rows } = await sql.query(
    `select from cash_register_sessions as drawer join branches on branches.id = branch_id
     where customer_id = $1 and user_id = $2 and drawer.status = 'open' and terminal_id <> $3
       -- A shift that nobody closed in a week is nobody's.
       and opened_at > now() - interval '7 days'
     limit 1`,
    [tenantId, id, terminalId],
  )
  return rows.length > 0
}

async function clockOut(sql: Sql, place: Place, person: Somebody): Promise<ClockResult> {
  const name = nameOf(person)
  const open = await openShift(sql, place, person)
  if (!open) return { outcome: 'not_clocked_in', name }
  const { rows } = await sql.query<{ hours: number }>(
    // The table works the hours out. A till whose clock is fast may have opened the shift in the future.
    `update staff_attendance set clock_out = greatest(now(), clock_in) where id = $1
     returning hours_worked::float as hours`,
    [open.id],
  )
  return { outcome: 'clocked_out', name, hours: rows[0]!.hours }
}

/**
 * Whoever forgot to clock out at another branch is still there, as far as anybody knows. Other companies don't count: hours in
 * which somebody trains in a demonstration are none of his real ones.
 */
async function openShift(
  sql: Sql,
  { tenantId }: Place,
  { id }: Somebody,
): Promise<{ id: string; clockIn: string } | undefined> {
  // Two taps at the same moment wait for each other here, and the second one finds the shift of the first.
  await sql.query('select from profiles where id = $1 for no key update', [id])
  const { rows } = await sql.query<{ id: string; clockIn: string }>(
    `select id, to_json(clock_in) #>> '{}' as "clockIn" from staff_attendance
     where user_id = $1 and tenant_id = $2 and status = 'clocked_in'
     order by clock_in desc limit 1`,
    [id, tenantId],
  )
  return rows[0]
}

const recentShifts = (sql: Sql, { branchId }: Place) =>
  jsonRows<Attendance>(
    sql,
    `select shift.id, full_name, clock_in, clock_out, status
     from staff_attendance as shift left join profiles on profiles.id = user_id
     where shift.branch_id = $1
     order by clock_in desc limit ${RECENT_ROWS}`,
    [branchId],
  )

const staffOnShift = (sql: Sql, { branchId }: Place) =>
  jsonRows<StaffOnShift>(
    sql,
    `select user_id as id, full_name, avatar_url, clock_in
     from staff_attendance as shift join profiles on profiles.id = user_id
     where shift.branch_id = $1 and status = 'clocked_in' and clock_in > now() - interval '${LONGEST_SHIFT}'
     order by clock_in`,
    [branchId],
  )
