import { z } from 'zod'
import type { Sql } from '../../db/database'
import { managerApproval, type Person, redeemApproval } from '../runtime/approvals'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'
import { placeOf, terminalAuth } from '../runtime/terminals'

const request = z.object({
  action: z.enum(['edit', 'redo', 'delete', 'stop_in_progress']),
  branchId: z.uuid(),
  tradingDate: z.iso.date(),
  /** As the caller knows the day end: by the backend's id, or by the device's own while it waits there. */
  closureId: z.string().nullish(),
  reason: z.string().trim().nullish(),
  patch: z.object({ notes: z.string().trim().min(1) }).nullish(),
  terminalAuth: terminalAuth.nullish(),
  approval: managerApproval.nullish(),
})
type Request = z.infer<typeof request>

interface Manager extends Person {
  terminalId: string | null
}

interface Change extends Request {
  sql: Sql
  manager: Manager
}

interface Closure {
  id: string
  clientId: string | null
  closedAt: string
  /** The whole row, for the audit log. */
  row: object
}

interface Changed {
  ok: boolean
  closureId?: string | null
  clientClosureId?: string | null
}

/** Corrects, reopens or removes a branch's day end, or clears the shifts of a day that is being closed. */
export default serverFunction({
  access: 'anyone',
  input: request,
  async run(call): Promise<Changed> {
    const { sql, input } = call
    const change = { ...input, sql, manager: await managerOf(call) }
    await sql.query('select internal.lock_day_end($1)', [input.branchId])
    if (input.action === 'edit') return addNote(change)
    if (input.action === 'stop_in_progress') return clearShifts(change)
    return takeBack(change)
  },
})

/** Staff hand in the word of their manager. In the back office the rights of whoever is signed in decide. */
async function managerOf(call: FunctionCall<Request>): Promise<Manager> {
  const { sql, caller, input } = call
  const { branchId, approval } = input
  if (approval || caller.role === 'anon') {
    const place = await placeOf(call, input, { openToStaff: true })
    if (!approval) throw new Refusal('A manager has to allow this.', { code: 'APPROVAL_NEEDED' })
    return { ...(await redeemApproval(sql, approval, place, 'manage_day_end')), terminalId: place.terminalId }
  }
  const { rows } = await sql.query<Manager>(
    `select id, full_name as name, null as "terminalId" from profiles
     where id = $1 and $2 = any (access.branches('manager'))`,
    [caller.userId, branchId],
  )
  if (!rows[0]) throw new Refusal('Only a manager of this branch may do this.', {}, 403)
  return rows[0]
}

async function closureOf({ sql, branchId, tradingDate }: Change): Promise<Closure | undefined> {
  const { rows } = await sql.query<Closure>(
    `select id, client_closure_id as "clientId", closed_at::text as "closedAt", to_jsonb(closure) as row
     from day_end_closures as closure
     where branch_id = $1 and trading_date = $2 and status <> 'reopened'`,
    [branchId, tradingDate],
  )
  return rows[0]
}

const notClosed = ({ tradingDate }: Change) =>
  new Refusal(`No day-end is recorded for ${tradingDate}.`, { code: 'NOT_CLOSED' })
const closedAnew = () =>
  new Refusal(
    'This day-end was taken back and the day has been closed anew. Please look at the new one first.',
  )

async function addNote(change: Change) {
  const { sql, closureId, patch } = change
  if (!patch) throw new Refusal('Please enter a note.')
  const closure = await closureOf(change)
  if (!closure) throw notClosed(change)
  if (closureId && closureId !== closure.id && closureId !== closure.clientId) throw closedAnew()
  await sql.query(
    `update day_end_closures set notes = concat_ws(E'\\n', nullif(notes, ''), $2::text) where id = $1`,
    [closure.id, patch.notes],
  )
  await audit(change, 'edited', { ...patch, before: closure.row })
  return { ok: true, closureId: closure.id }
}

/** A drawer that has begun its next shift since can't be counted anew, so its count stays. */
async function clearShifts(change: Change) {
  const { sql, branchId, tradingDate } = change
  if (await closureOf(change)) throw new Refusal('This day is closed. Reopen its day-end first.')
  const { rows } = await sql.query<{ shift: object; sessionId: string | null }>(
    `delete from terminal_shift_closures as shift
     where branch_id = $1 and trading_date = $2 and day_end_id is null and not exists (
       select from cash_register_sessions as counted
       join cash_register_sessions as later on later.terminal_id = counted.terminal_id and later.opened_at > counted.opened_at
       where counted.id = shift.cash_session_id)
     returning to_jsonb(shift) as shift, cash_session_id as "sessionId"`,
    [branchId, tradingDate],
  )
  if (!rows.length) throw new Refusal(`No terminal has closed a shift on ${tradingDate}.`)
  // Else its takings would be counted as the next float.
  await sql.query(
    `update cash_register_sessions set
       status = 'open', closed_at = null, reconciled_at = null, closing_balance = null, expected_balance = null,
       variance = null
     where id = any ($1)`,
    [rows.flatMap(({ sessionId }) => sessionId ?? [])],
  )
  await audit(change, 'stopped', { shifts: rows.map(({ shift }) => shift) })
  return { ok: true }
}

/** Reopens or removes a day end. Asked again, it finds that this is done. */
async function takeBack(change: Change) {
  const { sql, action, branchId, tradingDate, manager, reason } = change
  const closure = await closureOf(change)
  const removed = await removalOf(change)
  if (closure && removed?.isMeant) throw closedAnew()
  if (!closure && removed && (removed.isMeant || !change.closureId)) {
    const { closureId, clientClosureId } = removed
    return { ok: true, closureId, clientClosureId }
  }
  // What waits on a till must not close the day when it arrives.
  const isWaiting = !closure && action === 'delete' && change.closureId
  if (!closure && !isWaiting) throw notClosed(change)

  // Their cash is banked by the day end that is made anew.
  if (closure) await sql.query('select internal.free_drawers($1)', [closure.id])
  if (closure && action === 'delete') {
    await sql.query('delete from day_end_closures where id = $1', [closure.id])
  }
  if (closure && action === 'redo') {
    await sql.query(
      `update day_end_closures set status = 'reopened', reopened_at = now(), reopen_reason = $2 where id = $1`,
      [closure.id, reason],
    )
    await sql.query('select internal.release_sales_of_trading_day($1, $2)', [branchId, tradingDate])
  }
  if (closure) await reopenShifts(change, closure)
  await sql.query(`select internal.reverse_journals('cash_banking', $1, $2)`, [
    `DAYEND-${branchId}-${tradingDate}`,
    manager.id,
  ])
  const ids = {
    closureId: closure?.id ?? null,
    clientClosureId: closure ? closure.clientId : change.closureId,
  }
  await sql.query(
    `insert into day_end_closure_tombstones
       (branch_id, trading_date, closure_id, client_closure_id, action, reason, actor_label, created_at)
     values ($1, $2, $3, $4, $5, $6, $7, clock_timestamp())`,
    [branchId, tradingDate, ids.closureId, ids.clientClosureId, action, reason, manager.name],
  )
  await audit(change, action === 'redo' ? 'reopened' : 'deleted', closure?.row ?? ids)
  return { ok: true, ...ids }
}

/**
 * The branch trades on: each till gets the shift back that the day end has closed. Counted as a new float, the day's
 * takings would be expected in the drawer twice. What was closed on a past day stays closed.
 */
async function reopenShifts({ sql, branchId }: Change, { closedAt }: Closure): Promise<void> {
  await sql.query(
    `update cash_register_sessions as shift set
       status = 'open', closed_at = null, closing_balance = null, expected_balance = null, variance = null
     where branch_id = $1 and status = 'closed' and closed_at = $2
       and internal.day_of(closed_at) = internal.day_of(now())
       and not exists (
         select from cash_register_sessions
         where branch_id = $1 and status = 'open' and terminal_id is not distinct from shift.terminal_id
       )`,
    [branchId, closedAt],
  )
}

interface Removal {
  closureId: string | null
  clientClosureId: string | null
  /** It is the very day end that the caller names. */
  isMeant: boolean
}

async function removalOf({ sql, branchId, tradingDate, closureId }: Change): Promise<Removal | undefined> {
  const { rows } = await sql.query<Removal>(
    `select closure_id as "closureId", client_closure_id as "clientClosureId",
       coalesce($3 in (closure_id::text, client_closure_id), false) as "isMeant"
     from day_end_closure_tombstones where branch_id = $1 and trading_date = $2
     order by 3 desc, created_at desc limit 1`,
    [branchId, tradingDate, closureId],
  )
  return rows[0]
}

async function audit(change: Change, action: string, metadata: object): Promise<void> {
  const { sql, branchId, tradingDate, manager, reason } = change
  await sql.query(
    `insert into day_end_audit_log
       (branch_id, terminal_id, trading_date, action, performed_by, performed_by_name, notes, metadata)
     values ($1, $2, $3, $4, $5, $6, $7, $8)`,
    [
      branchId,
      manager.terminalId,
      tradingDate,
      action,
      manager.id,
      manager.name,
      reason,
      JSON.stringify(metadata),
    ],
  )
}
