import { addDays, sastDateString, startOfTradingDayIso, type TradingDate } from '../../src/shared/tradingDay'
import type { Database } from '../db/database'
import { queueEmail } from '../outbox'
import { type Statement, statementsOf } from './statements'

type Kind = 'weekly' | 'monthly'

/** When people come to work, after the first midnight behind the period. */
const SENT_AT_HOUR = 7

const HOUR_MS = 3_600_000

interface Due {
  kind: Kind
  at: Date
  from: TradingDate
  to: TradingDate
}

/** The last week from Monday to Sunday whose summary has fallen due, and the last such month. */
export function lastStatements(now: Date): Due[] {
  const today = sastDateString(new Date(now.getTime() - SENT_AT_HOUR * HOUR_MS))
  const monday = addDays(today, -((new Date(today).getUTCDay() + 6) % 7))
  const first = `${today.slice(0, 7)}-01`
  const lastOfMonth = addDays(first, -1)
  const sentAt = (day: TradingDate) =>
    new Date(Date.parse(startOfTradingDayIso(day)) + SENT_AT_HOUR * HOUR_MS)
  return [
    { kind: 'weekly', at: sentAt(monday), from: addDays(monday, -7), to: addDays(monday, -1) },
    { kind: 'monthly', at: sentAt(first), from: `${lastOfMonth.slice(0, 7)}-01`, to: lastOfMonth },
  ]
}

/**
 * Mails each store what it is owed, once a period. Each mail is written down with its row, so two of these at once, or one
 * that was cut off, send nothing twice. The company's own row comes last and says that all have been seen to.
 */
export async function sendDueStatements(db: Database, now = new Date()): Promise<void> {
  for (const due of lastStatements(now)) {
    const { rows } = await db.query<{ customerId: string }>(
      `select customer_id as "customerId" from internal.settlement_settings as settings
       join customers on customers.id = customer_id and is_active
       where auto_email_enabled and email_schedule in ($1, 'weekly_and_monthly') and emails_since < $2
         and not exists (
           select from internal.settlement_statements as sent
           where sent.customer_id = settings.customer_id and kind = $1 and period_from = $3
             and recipient_id = settings.customer_id)`,
      [due.kind, due.at.toISOString(), due.from],
    )
    for (const { customerId } of rows) {
      const statements = await statementsOf(db, { customerId, branchId: null, ...due })
      for (const statement of statements) await sendOnce(db, customerId, due, statement)
      await db.query(
        `insert into internal.settlement_statements (customer_id, kind, period_from, recipient_id)
         values ($1, $2, $3, $1) on conflict do nothing`,
        [customerId, due.kind, due.from],
      )
    }
  }
}

async function sendOnce(db: Database, customerId: string, { kind, from }: Due, statement: Statement) {
  const { recipientId, to, write } = statement
  const key = [customerId, kind, from, recipientId]
  const { rows: sent } = await db.query(
    `select from internal.settlement_statements
     where (customer_id, kind, period_from, recipient_id) = ($1, $2, $3, $4)`,
    key,
  )
  if (sent.length) return
  const email = to ? await write() : undefined
  await db.transaction(async (sql) => {
    const { rows } = await sql.query(
      `insert into internal.settlement_statements (customer_id, kind, period_from, recipient_id, error)
       values ($1, $2, $3, $4, $5) on conflict do nothing returning kind`,
      [...key, to ? null : 'No address'],
    )
    if (!rows.length || !email) return
    await sql.query('savepoint mail')
    try {
      await queueEmail(sql, { to, template: 'settlement_statement', ...email, companyId: customerId })
    } catch (error) {
      // An address that can't be reached holds up no other store.
      await sql.query('rollback to savepoint mail')
      await sql.query(
        `update internal.settlement_statements set error = $5
         where (customer_id, kind, period_from, recipient_id) = ($1, $2, $3, $4)`,
        [...key, (error as Error).message],
      )
    }
  })
}
