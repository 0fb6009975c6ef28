import { z } from 'zod'
import type { Sql } from '../../db/database'
import { Refusal } from '../runtime/define'
import type { Place } from '../runtime/terminals'
import { terminalAction } from './action'
import { jsonRows } from './rows'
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

/** The clock beside the till. It runs on the server's time: a device with a wrong clock must not change anybody's hours. */
export default terminalAction({
  fields: z.object({
    clock: z.object({ code: z.string().trim().min(1), direction: z.enum(['in', 'out']) }).optional(),
  }),
  async run({ fields: { clock }, ...call }) {
    const { sql, place } = call
    if (!place.terminalId) {
      throw new Refusal('Staff clock in and out on registered terminals only.', { code: 'NO_TERMINAL' })
    }
    let result: ClockResult | null = null
    if (clock) {
      const person = await tryCode(call, clock.code)
      if (!person) result = { outcome: 'unknown_code' }
      else result = clock.direction === 'in' ? await clockIn(sql, place, person) : await clockOut(sql, person)
    }
    return { result, recent: await recentShifts(sql, place), onShift: await staffOnShift(sql, place) }
  },
})

const nameOf = ({ full_name }: TillStaff) => full_name || 'Staff'

async function clockIn(sql: Sql, { tenantId, branchId }: Place, person: TillStaff): Promise<ClockResult> {
  const name = nameOf(person)
  const open = await openShift(sql, person)
  if (open) return { outcome: 'already_clocked_in', name, at: open.clockIn }
  const { rows } = await sql.query<{ at: string }>(
    `insert into staff_attendance (tenant_id, branch_id, user_id) values ($1, $2, $3)
     returning to_json(clock_in) #>> '{}' as at`,
    [tenantId, branchId, person.id],
  )
  return { outcome: 'clocked_in', name, at: rows[0]!.at }
}

async function clockOut(sql: Sql, person: TillStaff): Promise<ClockResult> {
  const name = nameOf(person)
  const open = await openShift(sql, person)
  if (!open) return { outcome: 'not_clocked_in', name }
  const { rows } = await sql.query<{ hours: number }>(
    // The table works the hours out. A till whose clock is fast may have opened the shift in the future.
    `update staff_attendance set clock_out = greatest(now(), clock_in) where id = $1
     returning hours_worked::float as hours`,
    [open.id],
  )
  return { outcome: 'clocked_out', name, hours: rows[0]!.hours }
}

/** Whoever forgot to clock out at another branch is still there, as far as anybody knows. */
async function openShift(sql: Sql, { id }: TillStaff): Promise<{ id: string; clockIn: string } | undefined> {
  // Two taps at the same moment wait for each other here, and the second one finds the shift of the first.
  await sql.query('select from profiles where id = $1 for no key update', [id])
  const { rows } = await sql.query<{ id: string; clockIn: string }>(
    `select id, to_json(clock_in) #>> '{}' as "clockIn" from staff_attendance
     where user_id = $1 and status = 'clocked_in'
     order by clock_in desc limit 1`,
    [id],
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
