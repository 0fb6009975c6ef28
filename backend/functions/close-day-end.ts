import { z } from 'zod'
import type { Sql } from '../db/database'
import { Refusal, serverFunction } from './runtime/define'
import { placeOf, terminalAuth } from './runtime/terminals'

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
  notes: z.string().nullish(),
  client_closure_id: z.string().nullish(),
  offline_sync_status: z.string().nullish(),
  offline_synced_at: z.iso.datetime({ offset: true }).nullish(),
})
type Closure = z.infer<typeof closureRow>

const request = z.object({ closure: closureRow, terminalAuth: terminalAuth.nullish() })

interface Closed {
  ok: boolean
  /** A manager has taken this day end back since it was made. */
  suppressed?: boolean
  /** The day was closed before. */
  duplicate?: boolean
  /** By this very closure. */
  own?: boolean
  message?: string
}

/**
 * Closes a branch's day for tills, where nobody is signed in to the back office. Settles it for managers too, also where
 * the closure stands already. A repeat changes nothing but what the first call left undone.
 */
export default serverFunction({
  access: 'anyone',
  input: request,
  async run(call): Promise<Closed> {
    const { sql } = call
    const { closure, terminalAuth } = call.input
    await placeOf(call, { branchId: closure.branch_id, terminalAuth })
    await refuseFuture(sql, closure)
    // Sent twice at once, the second must find what the first has written.
    await sql.query('select internal.lock_day_end($1, $2)', [closure.branch_id, closure.trading_date])
    const known = await closureOf(sql, closure)
    const duplicate = { ok: true, duplicate: true, message: 'Day-end already recorded for this trading date' }
    if (known && !known.isSame) return duplicate
    // The insert brings back no row when a manager has removed this day end since it was made.
    if (!known && !(await insertClosure(sql, closure))) return { ok: true, suppressed: true }
    await settle(sql, closure)
    // A device that sends the same closure again may forget it; one that counted differently must not.
    return known ? { ...duplicate, own: true } : { ok: true }
  },
})

/** A day that is closed before it begins would shut every till of the branch when it comes. */
async function refuseFuture(sql: Sql, { trading_date }: Closure): Promise<void> {
  const { rows } = await sql.query('select where $1 > internal.day_of(now())', [trading_date])
  if (rows.length) throw new Refusal(`The day ${trading_date} has not begun yet.`, { code: 'INVALID' })
}

async function closureOf(sql: Sql, closure: Closure): Promise<{ isSame: boolean } | undefined> {
  const { rows } = await sql.query<{ isSame: boolean }>(
    `select coalesce(client_closure_id = $3, false)
       or (closed_at = $4 and closed_by is not distinct from internal.known_staff($5, $1)) as "isSame"
     from day_end_closures
     where branch_id = $1 and trading_date = $2 and status <> 'reopened'`,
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

async function insertClosure(sql: Sql, closure: Closure): Promise<boolean> {
  const given = Object.entries(closure).filter(([, value]) => value != null)
  const { rows } = await sql.query(
    // The names are those of the schema above, never the caller's.
    `insert into day_end_closures (${given.map(([column]) => column)})
     values (${given.map((_, at) => `$${at + 1}`)}) returning id`,
    given.map(([, value]) => value),
  )
  return rows.length > 0
}

/**
 * Sales are filed, drawers closed and forgotten tabs voided, all only as far as they stood when the day was closed,
 * however late an offline day end arrives.
 */
async function settle(sql: Sql, closure: Closure): Promise<void> {
  const { branch_id, trading_date, closed_at } = closure
  const day = `(($2::date - interval '2 hours') at time zone 'UTC')`
  await sql.query(
    `select attribute_sales_to_trading_day($1, $2, ${day} + interval '1 day' - interval '1 ms')`,
    [branch_id, trading_date],
  )
  await sql.query(
    `with open as (
       select id, count(*) over () = 1 as only_one
       from cash_register_sessions
       where branch_id = $1 and status = 'open' and opened_at <= $3
         and opened_at < ${day} + interval '1 day'
     )
     update cash_register_sessions as s set
       status = 'closed',
       closed_at = $3,
       closing_balance = case when only_one then $4 else s.closing_balance end,
       expected_balance = case when only_one then $5 else s.expected_balance end,
       variance = case when only_one then $6 else s.variance end
     from open where s.id = open.id`,
    [
      branch_id,
      trading_date,
      closed_at,
      closure.cash_counted ?? 0,
      closure.cash_expected ?? 0,
      closure.variance ?? 0,
    ],
  )
  await sql.query(
    `update sales set payment_status = 'voided', payment_method = 'voided'
     where branch_id = $1 and payment_status = 'pending' and client_sale_id is null and created_at <= $3
       -- Its customer comes for it tomorrow, or has it cooking now.
       and not exists (
         select from external_orders where tillora_sale_id = sales.id and state in ('pending', 'accepted', 'ready'))
       and (now() < ${day} + interval '1 day'
         or created_at >= ${day} and created_at < ${day} + interval '1 day')`,
    [branch_id, trading_date, closed_at],
  )
}
