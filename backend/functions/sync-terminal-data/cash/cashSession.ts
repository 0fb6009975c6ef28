import { z } from 'zod'
import type { Sql } from '../../../db/database'
import type { Place } from '../../runtime/terminals'

const time = z.iso.datetime({ offset: true })

const sessionClosing = z.object({
  closed_at: time,
  closing_balance: z.number().nullish(),
  expected_balance: z.number().nullish(),
  variance: z.number().nullish(),
})
type SessionClosing = z.infer<typeof sessionClosing>

/** What a session that waited on its device brings beside the usual. */
export const pastSession = {
  /** When it was opened. It stands beside whatever was open before. */
  openedAt: time.nullish(),
  /** For one that was closed before it could be sent. Without it, all that follow would join it. */
  closing: sessionClosing.nullish(),
}

export interface SessionToOpen {
  terminalId: string | null
  userId: string | null
  openingBalance: number
  clientSessionId?: string | null
  /** With which its cash shall be banked: after midnight perhaps the day before. */
  tradingDate?: string | null
  openedAt?: string | null
  closing?: SessionClosing | null
}

export interface OpenedSession {
  sessionId: string
  openedAt: string
  openingBalance: number
  /** The day of the shift. */
  tradingDate: string
  existing: boolean
}

/**
 * A drawer has one open session. Who opens it again, or sends the same opening twice, gets the one that stands. One
 * that was opened without a network is written as it was, beside whatever is open: the shift before it may have been
 * closed on the device, and its day end follows only after the sales.
 */
export async function openCashSession(
  sql: Sql,
  place: Place,
  session: SessionToOpen,
): Promise<OpenedSession> {
  const { clientSessionId = null, closing } = session
  // Two tabs of a till may open at once.
  await sql.query('select from branches where id = $1 for no key update', [place.branchId])
  const { rows: terminals } = await sql.query<{ id: string }>(
    'select id from terminals where id = $1 and branch_id = $2',
    [session.terminalId, place.branchId],
  )
  const terminalId = terminals[0]?.id ?? null
  const mayJoin = !session.openedAt && !closing
  const existing = await findSession(sql, place.branchId, terminalId, clientSessionId, mayJoin)
  if (existing) {
    if (closing) await closeSession(sql, existing.sessionId, terminalId, closing)
    return { ...existing, existing: true }
  }
  const { rows } = await sql.query<OpenedSession>(
    `insert into cash_register_sessions
       (branch_id, terminal_id, user_id, opening_balance, client_session_id, opened_at, trading_date, session_number)
     select $1, $2, internal.known_person($3, $4), $5, $6, begun, internal.day_of_new_shift($8, begun),
       -- As the office numbers its own.
       'S-' || round(extract(epoch from begun) * 1000)
     from least(coalesce($7, now()), now()) as begun
     returning ${REPLY}, false as existing`,
    [
      place.branchId,
      terminalId,
      session.userId,
      place.tenantId,
      session.openingBalance,
      clientSessionId,
      session.openedAt ?? null,
      session.tradingDate ?? null,
    ],
  )
  if (closing) await closeSession(sql, rows[0]!.sessionId, terminalId, closing)
  if (session.openedAt) await adoptSales(sql, rows[0]!.sessionId)
  return rows[0]!
}

/** A shift that was opened offline may arrive after sales that were made in it. */
async function adoptSales(sql: Sql, sessionId: string): Promise<void> {
  await sql.query(
    `update sales set cash_session_id = shift.id from cash_register_sessions as shift
     where shift.id = $1 and sales.terminal_id = shift.terminal_id and sales.branch_id = shift.branch_id
       and sales.created_at between shift.opened_at and coalesce(shift.closed_at, now())
       and cash_session_id is null and not is_historical_capture and order_status = 'completed'`,
    [sessionId],
  )
}

const REPLY = `id as "sessionId", to_jsonb(opened_at) #>> '{}' as "openedAt", opening_balance as "openingBalance",
  internal.day_of_shift(cash_register_sessions)::text as "tradingDate"`

async function findSession(
  sql: Sql,
  branchId: string,
  terminalId: string | null,
  clientSessionId: string | null,
  mayJoin: boolean,
) {
  const { rows } = await sql.query<Omit<OpenedSession, 'existing'>>(
    `select ${REPLY} from cash_register_sessions
     where branch_id = $1
       and (client_session_id = $3 or $4 and status = 'open' and terminal_id = $2)
     order by client_session_id = $3 desc nulls last, opened_at desc
     limit 1`,
    [branchId, terminalId, clientSessionId, mayJoin],
  )
  return rows[0]
}

/** Each till closes its own: another one would end a colleague's shift uncounted. */
async function closeSession(
  sql: Sql,
  sessionId: string,
  terminalId: string | null,
  closing: SessionClosing,
): Promise<void> {
  await sql.query(
    `update cash_register_sessions
     set status = 'closed', closed_at = least($2, now()), closing_balance = $3, expected_balance = $4, variance = $5
     where id = $1 and status = 'open' and terminal_id is not distinct from $6`,
    [
      sessionId,
      closing.closed_at,
      closing.closing_balance ?? null,
      closing.expected_balance ?? null,
      closing.variance ?? null,
      terminalId,
    ],
  )
}
