import type { BackendContext } from '../context'
import type { Database, Sql } from '../db/database'
import { type Gateway, gatewayOf, type Outcome } from './gateway'

/** The gateway tells of a payment within seconds. Who has closed the payment page is asked about after that. */
const ASK_AFTER_MINUTES = 10

/** By then nobody comes back to a payment page. */
const GIVEN_UP_AFTER_HOURS = 24

/**
 * Writes down what has become of a payment for an agreement, and gives its status. `unknown` is what it is while the gateway
 * has no such payment. Once it is complete it stays so.
 */
export async function noteOutcome(
  sql: Sql,
  reference: string,
  outcome: Outcome,
  unknown: 'pending' | 'cancelled' | 'abandoned' = 'pending',
): Promise<string | null> {
  const status = { paid: 'complete', refused: 'error', none: unknown }[outcome.state]
  await sql.query(
    `update payment_transactions set status = $2
     where transaction_reference = $1 and ($2 = 'complete' or status = 'pending') and amount = coalesce($3, amount)`,
    [reference, status, outcome.amount ?? null],
  )
  const { rows } = await sql.query<{ status: string }>(
    'select status from payment_transactions where transaction_reference = $1',
    [reference],
  )
  return rows[0]?.status ?? null
}

/** Asks what became of payments whose payer has closed his browser. */
export async function askAboutPayments(
  db: Database,
  setting: BackendContext['setting'],
  { now = new Date(), gateway = gatewayOf(setting) }: { now?: Date; gateway?: Gateway | null } = {},
): Promise<void> {
  if (!gateway) return
  const { rows } = await db.query<{ reference: string; isOld: boolean }>(
    `select transaction_reference as reference, created_at < $1::timestamptz - $3 * interval '1 hour' as "isOld"
     from payment_transactions
     where status = 'pending' and created_at < $1::timestamptz - $2 * interval '1 minute' order by created_at`,
    [now.toISOString(), ASK_AFTER_MINUTES, GIVEN_UP_AFTER_HOURS],
  )
  for (const { reference, isOld } of rows) {
    await noteOutcome(db, reference, await gateway.find(reference), isOld ? 'abandoned' : 'pending')
  }
}
