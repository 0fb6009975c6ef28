import type { Sql } from '../db/database'
import type { PaymentNotice } from './gateway'

/** Settles what was paid. False for a payment that nobody here has asked for, or of another sum. */
export async function takeNotice(
  sql: Sql,
  { reference, amount, token, bank }: PaymentNotice,
): Promise<boolean> {
  const { rows } = await sql.query<{ isOurs: boolean }>(
    `select internal.take_payment($1, $2, $3) or internal.take_agreement_payment($1, $2, $4) as "isOurs"`,
    [reference, amount, token ?? null, bank ?? null],
  )
  return rows[0]!.isOurs
}
