/*
 * Charges a sale to a client's account through a database function, and turns a refusal in that
 * function's answer into a thrown one. The checks on the sale come first, so a charge that fails
 * them never reaches the account.
 */
import type { Sql } from '../../../db/database'
import { Refusal } from '../../runtime/define'
import type { Place } from '../../runtime/terminals'
import { refusePaidSale } from '../sales/refusePaidSale'

interface Charge {
  clientId: string
  amount: number
  saleClientId?: string | null
}

interface Answer {
  newBalance: number
  duplicate: boolean
  refused?: string
  isOverLimit?: boolean
  balance?: number
  creditLimit?: number
}

/** What a client of the company's books takes on account is an invoice from this moment on, so all tills count it. */
export async function chargeClient(sql: Sql, place: Place, { clientId, amount, saleClientId }: Charge) {
  if (!saleClientId) throw new Refusal('This charge names no sale', { code: 'INVALID' })
  await refusePaidSale(sql, saleClientId, 'account')
  const { rows } = await sql.query<{ answer: Answer }>(
    'select internal.charge_client($1, $2, $3, $4, $5) as answer',
    [clientId, place.tenantId, place.branchId, saleClientId, amount],
  )
  const { refused, isOverLimit, balance, creditLimit, newBalance, duplicate } = rows[0]!.answer
  if (refused) {
    // Only a charge over the limit carries the balance and the limit along with its code.
    const more = isOverLimit ? { code: 'OVER_LIMIT', balance, creditLimit } : { code: 'INVALID' }
    throw new Refusal(refused, more)
  }
  // A duplicate isn't thrown: the caller gets the flag beside the balance.
  return { newBalance, duplicate }
}
