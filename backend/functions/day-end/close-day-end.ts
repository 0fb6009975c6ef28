import { z } from 'zod'
import type { Row } from '../../../src/core/writes'
import type { Sql } from '../../db/database'
import { managerNoted, type Person, personWhoAllowed, waitedApproval } from '../runtime/approvals'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'
import { type Place, placeOf, terminalAuth } from '../runtime/terminals'
import { jsonRows } from '../sync-terminal-data/rows'
import { noteVoided } from '../sync-terminal-data/sales/noteVoided'
import { closedDay, dayBlockers, dayFigures, tillsOfDay } from './dayState'

const amount = z.coerce.number<number>().nullish()

const closureRow = z.object({
  branch_id: z.uuid(),
  trading_date: z.iso.date(),
  closed_by: z.uuid().nullish(),
  closed_at: z.iso.datetime({ offset: true }),
  cash_counted: amount,
  cash_expected: amount,
  variance: amount,
  total_revenue: amount,
  cash_sales: amount,
  card_sales: amount,
  card_counted: amount,
  card_variance: amount,
  transaction_count: amount,
  opening_float: amount,
  /** Of tills, where whoever closes the day has counted all cash anew. `cash_counted` is then the new count. */
  tills_counted: amount,
  notes: z.string().nullish(),
  is_combined_window: z.boolean().nullish(),
  covered_dates: z.array(z.iso.date()).nullish(),
  client_closure_id: z.string().nullish(),
  offline_sync_status: z.string().nullish(),
  offline_synced_at: z.iso.datetime({ offset: true }).nullish(),
})
type Closure = z.infer<typeof closureRow>

const request = z.object({
  closure: closureRow,
  terminalAuth: terminalAuth.nullish(),
  /**
   * From whoever stands there and waits for the answer: the closure holds the figures that he sees, and is refused where
   * they are no longer true. A day end that waited on a device comes without, and is taken as it comes, by the word of a
   * manager.
   */
  live: z.object({ clockOutStaff: z.boolean() }).nullish(),
  allowed: waitedApproval.nullish(),
})
type Call = FunctionCall<z.infer<typeof request>>

interface Closed {
  ok: boolean
  /** As it was written, with the branch's own figures. */
  closure?: Row<'day_end_closures'>
  /** A manager has taken this day end back since it was made. */
  suppressed?: boolean
  /** The day was closed before. */
  duplicate?: boolean
  /** By this very closure. */
  own?: boolean
  message?: string
}

/**
 * Closes a branch's day, for tills and managers alike: files its sales, adds them up, banks its counted drawers. The
 * first of two wins. A repeat changes nothing but what the first call left undone.
 */
export default serverFunction({
  access: 'anyone',
  input: request,
  async run(call): Promise<Closed> {
    const { sql } = call
    const { closure, live, terminalAuth } = call.input
    const place = await placeOf(call, { branchId: closure.branch_id, terminalAuth })
    await refuseFuture(sql, closure)
    // Sent twice at once, the second must find what the first has written.
    await sql.query('select internal.lock_day_end($1)', [closure.branch_id])
    const known = await closureOf(sql, closure)
    if (known && !known.isSame) return refuseSecond(call)
    if (!known && live) await refuseUnfinished(sql, closure)
    // Once it is closed, the next day runs.
    const isRunning = await isRunningDay(sql, closure)
    // The insert brings back no row when a manager has removed this day end since it was made.
    const id = known?.id ?? (await insertClosure(sql, closure, live != null))
    if (!id) return { ok: true, suppressed: true }
    const manager = live ? null : await managerOf(call, place)
    // One that stands already was written by somebody with the right to it.
    if (!live && !known) await noteAllowed(call, place, manager)
    const [written] = await jsonRows<Row<'day_end_closures'>>(
      sql,
      'select * from internal.settle_day_end($1)',
      [id],
    )
    if (manager?.isConfirmed && !known?.isSettled) await voidForgottenTabs(sql, place, closure, manager)
    if (!known && live && isRunning) await emptyHouse(sql, closure, live.clockOutStaff)
    // A device that sends the same closure again may forget it; one that counted differently must not.
    return known
      ? { ok: true, duplicate: true, own: true, message: ALREADY_CLOSED, closure: written }
      : { ok: true, closure: written }
  },
})

const ALREADY_CLOSED = 'Day-end already recorded for this trading date'

/** A day that is closed before it begins would shut every till of the branch when it comes. */
async function refuseFuture(sql: Sql, { trading_date }: Closure): Promise<void> {
  const { rows } = await sql.query('select where $1 > internal.day_of(now())', [trading_date])
  if (rows.length) throw new Refusal(`The day ${trading_date} has not begun yet.`, { code: 'INVALID' })
}

type Manager = Person & { isConfirmed: boolean }

/** Who allows a day end that nobody waits for: a manager who is signed in, or the one whose PIN the till has taken. */
async function managerOf({ sql, caller, input }: Call, place: Place): Promise<Manager | null> {
  const { rows } = await sql.query<Manager>(
    `select id, full_name as name, true as "isConfirmed" from profiles
     where id = $1 and $2 = any (access.branches('manager'))`,
    [caller.userId, place.branchId],
  )
  return rows[0] ?? (input.allowed ? personWhoAllowed(sql, input.allowed, place, 'close_day') : null)
}

async function noteAllowed({ sql, input }: Call, place: Place, manager: Manager | null): Promise<void> {
  if (!manager) {
    throw new Refusal('A manager has to allow this day-end.', { code: 'APPROVAL_NEEDED' })
  }
  if (manager.isConfirmed) return
  const { trading_date, closed_by = null } = input.closure
  await sql.query(
    `insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, new_data)
     values ('day_closed_without_line', 'pos_terminal', $1, $2, $3, internal.known_staff($4, $3), $5)`,
    [
      place.terminalId,
      place.tenantId,
      place.branchId,
      closed_by,
      JSON.stringify({
        ...managerNoted(manager),
        manager_confirmed: false,
        trading_date,
        reason: `${trading_date}: by the till alone, ${manager.name} has allowed it`,
      }),
    ],
  )
}

interface Known {
  id: string
  isSame: boolean
  isSettled: boolean
}

async function closureOf(sql: Sql, closure: Closure): Promise<Known | undefined> {
  const { rows } = await sql.query<Known>(
    `select id, settled_at is not null as "isSettled", coalesce(client_closure_id = $3, false)
       or (closed_at = $4 and closed_by is not distinct from internal.known_staff($5, $1)) as "isSame"
     from day_end_closures
     where branch_id = $1 and status <> 'reopened' and (trading_date = $2 or $2 = any (covered_dates))`,
    [
      closure.branch_id,
      closure.trading_date,
      closure.client_closure_id,
      closure.closed_at,
      closure.closed_by ?? null,
    ],
  )
  return rows[0]
}

/** Who waits for the answer reads whose day end stands. A device keeps its own counts with this answer. */
async function refuseSecond({ sql, input: { closure, live } }: Call): Promise<Closed> {
  if (!live) return { ok: true, duplicate: true, message: ALREADY_CLOSED }
  const closed = await closedDay(sql, { branchId: closure.branch_id, tradingDate: closure.trading_date })
  throw new Refusal(`${closed!.closed_by_name ?? 'Somebody'} has closed this day already.`, {
    code: 'CLOSED',
    closed,
  })
}

/** Looks once more at what the wizard has shown, which may be half an hour old. */
async function refuseUnfinished(sql: Sql, closure: Closure): Promise<void> {
  const day = {
    branchId: closure.branch_id,
    tradingDate: closure.trading_date,
    covered: closure.covered_dates,
  }
  const tills = (await tillsOfDay(sql, day)).filter(({ is_closed }) => !is_closed)
  if (tills.length > 0) {
    const names = tills.map(({ terminal_label }) => terminal_label).join(', ')
    throw new Refusal(`These tills have not closed their shift yet: ${names}`, { code: 'TILLS_OPEN', tills })
  }
  const blockers = await dayBlockers(sql, day)
  if (blockers.orders.length + blockers.tables.length + blockers.heldOrders > 0) {
    throw new Refusal('There are open tables, tabs or held orders. Please settle them first.', {
      code: 'ORDERS_OPEN',
      blockers,
    })
  }
  const figures = await dayFigures(sql, day)
  const hasDrawers = figures.cash.drawers > 0
  const isCurrent =
    (closure.total_revenue ?? 0) === figures.sales.total &&
    (closure.transaction_count ?? 0) === figures.sales.sales_count &&
    (!hasDrawers || (closure.tills_counted ?? closure.cash_counted ?? 0) === figures.cash.counted)
  if (!isCurrent) {
    throw new Refusal('The figures have changed since. Please look at the new ones.', {
      code: 'CHANGED',
      figures,
    })
  }
}

async function insertClosure(sql: Sql, closure: Closure, isLive: boolean): Promise<string | undefined> {
  // A slow clock would close a reopened day before it was reopened, and the sales of the last minute would be late. By a
  // fast one all that is still to be sold would be.
  const { rows: clock } = await sql.query<{ now: string }>(
    `select to_jsonb(clock_timestamp()) #>> '{}' as now`,
  )
  const { now } = clock[0]!
  const closed_at = isLive || Date.parse(closure.closed_at) > Date.parse(now) ? now : closure.closed_at
  const given = Object.entries({ ...closure, closed_at }).filter(([, value]) => value != null)
  const { rows } = await sql.query<{ id: string }>(
    // The names are those of the schema above, never the caller's.
    `insert into day_end_closures (${given.map(([column]) => column)})
     values (${given.map((_, at) => `$${at + 1}`)}) returning id`,
    given.map(([, value]) => value),
  )
  return rows[0]?.id
}

async function isRunningDay(sql: Sql, { branch_id, trading_date }: Closure): Promise<boolean> {
  const { rows } = await sql.query('select where $2 >= internal.running_day($1)', [branch_id, trading_date])
  return rows.length > 0
}

/** Only as far as they stood when the day was closed, however late an offline day end arrives. */
async function voidForgottenTabs(
  sql: Sql,
  place: Place,
  { branch_id, trading_date, closed_at }: Closure,
  manager: Manager,
): Promise<void> {
  const day = `(($2::date - interval '2 hours') at time zone 'UTC')`
  const { rows } = await sql.query<{ id: string }>(
    `select id from sales
     where branch_id = $1 and payment_status = 'pending' and client_sale_id is null and created_at <= $3
       -- Its customer comes for it tomorrow, or has it cooking now.
       and not exists (
         select from external_orders where tillora_sale_id = sales.id and state in ('pending', 'accepted', 'ready'))
       and (now() < ${day} + interval '1 day'
         or created_at >= ${day} and created_at < ${day} + interval '1 day')
     order by id for update`,
    [branch_id, trading_date, closed_at],
  )
  if (!rows.length) return
  const ids = rows.map(({ id }) => id)
  // Whoever has taken the money for one would be the last to tell.
  await noteVoided({ sql, place }, 'open_order_forgotten', ids, manager, `Left open on ${trading_date}`)
  await sql.query(
    `update sales set payment_status = 'voided', payment_method = 'voided' where id = any ($1)`,
    [ids],
  )
}

/** The guests have gone, and the staff go too. */
async function emptyHouse(sql: Sql, { branch_id }: Closure, clockOutStaff: boolean): Promise<void> {
  await sql.query(
    `update pos_tables as place set
       status = 'available', guest_count = 0, seated_at = null, occupied_at = null, assigned_waiter_id = null
     where branch_id = $1 and status = 'cleaning' and not exists (select from internal.orders_at(place))`,
    [branch_id],
  )
  if (!clockOutStaff) return
  await sql.query(
    `update staff_attendance set clock_out = greatest(now(), clock_in), notes = concat_ws(' | ', notes, 'AUTO_DAYEND')
     where branch_id = $1 and clock_out is null`,
    [branch_id],
  )
}
