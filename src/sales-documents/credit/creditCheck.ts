/*
 * Holds the shape of a credit decision and puts a refusal into words.
 */
import { formatMoney } from '../../shared/money'

/** How the backend decides whether a document may go to a client. */
export interface CreditCheck {
  allowed: boolean
  code?: 'on_hold' | 'credit_limit'
  reason?: string
  client_name?: string
  outstanding: number
  credit_limit: number
  document_total: number
  new_balance: number
  excess?: number
}

/**
 * Any code other than on_hold, even a missing one, is worded as an exceeded limit.
 */
export function describeCreditBlock(check: CreditCheck): string {
  const { client_name: name, reason, outstanding, credit_limit: limit, document_total, new_balance } = check
  const owed = `Outstanding ${formatMoney(outstanding)}`
  if (check.code === 'on_hold')
    return `${name ?? 'This client'} is ON HOLD${reason ? ` — ${reason}` : ''}. ${owed}.`
  // Without an excess from the backend it is worked out here: a new balance of 1200 against a
  // limit of 1000 is over by 200.
  const excess = formatMoney(check.excess ?? new_balance - limit)
  return `Credit limit exceeded for ${name ?? 'this client'}. ${owed} + this document ${formatMoney(document_total)} = ${formatMoney(new_balance)}, limit ${formatMoney(limit)} (over by ${excess}).`
}
