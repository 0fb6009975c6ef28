/*
 * Takes money for a sale from a member's wallet, once for a given charge id. The run finds the
 * wallet, locks its row, then reads the balance and any earlier debit under the same id. A repeat
 * is answered from that debit. A new charge must pass the checks and is then written as a negative
 * row, which debitOf reads back for the reply.
 */
import { z } from 'zod'
import type { Sql } from '../../../db/database'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { refusePaidSale } from '../sales/refusePaidSale'
import { findWallet, walletBalance } from './patronWallet'

/**
 * The amount is positive here, though the stored row is negative.
 */
interface Debit {
  id: string
  amount: number
  at: string
}

/** A refusal for lack of money also has `balance`. */
export default terminalAction({
  fields: z.object({
    patronId: z.uuid(),
    amount: z.number().positive(),
    clientChargeId: z.string().min(1),
    saleClientId: z.string().nullish(),
    terminalId: z.string().nullish(),
  }),
  async run({ sql, fields, place, caller }) {
    const { patronId, amount, clientChargeId, saleClientId } = fields
    const wallet = await findWallet(sql, patronId, place.tenantId)
    if (!wallet) throw new Refusal('This member has no app wallet', { code: 'NOT_ACTIVE' })
    // Its rows are only ever added, so whoever spends waits here for the one before him.
    await sql.query('select from patron_wallets where id = $1 for no key update', [wallet.id])
    // Must stay below the lock: two tills reading a balance of 50 at once could otherwise both
    // spend it.
    const balance = await walletBalance(sql, wallet.id)
    const before = await debitOf(sql, wallet.id, clientChargeId)
    // Comes before the checks, so a till that lost the first reply still gets its approval after
    // the wallet was suspended or emptied. The same id with another amount is refused.
    if (before) {
      if (before.amount === amount) return { ...approval(before), newBalance: balance, duplicate: true }
      throw new Refusal(`This sale was charged before, with R${before.amount.toFixed(2)}`, {
        code: 'INVALID',
      })
    }
    await refusePaidSale(sql, saleClientId, 'wallet')
    await refuseSwitchedOff(sql, place.tenantId)
    if (wallet.status !== 'active') throw new Refusal(`Wallet is ${wallet.status}`, { code: 'NOT_ACTIVE' })
    // Compared in whole cents, since fractions don't add up exactly: 0.1 + 0.2 gives slightly more
    // than 0.3, yet both round to 30.
    if (Math.round(balance * 100) < Math.round(amount * 100)) {
      throw new Refusal('Insufficient wallet balance', { code: 'INSUFFICIENT_FUNDS', balance })
    }
    await sql.query(
      `insert into patron_wallet_transactions
         (wallet_id, amount, transaction_type, reason, idempotency_key, metadata, created_by)
       values ($1, $2, 'purchase', 'Paid at the till', $3, $4, internal.known_person($5, $6))`,
      [
        wallet.id,
        -amount,
        clientChargeId,
        JSON.stringify({
          branch_id: place.branchId,
          terminal_id: place.terminalId,
          client_sale_id: saleClientId ?? null,
        }),
        caller.userId,
        place.tenantId,
      ],
    )
    // Read back by the same query that finds repeats, so both replies carry the same id and time.
    const debit = await debitOf(sql, wallet.id, clientChargeId)
    return { ...approval(debit!), newBalance: await walletBalance(sql, wallet.id), duplicate: false }
  },
})

/** Money still goes back to wallets while this is off. */
async function refuseSwitchedOff(sql: Sql, tenantId: string): Promise<void> {
  const { rows } = await sql.query(
    'select from customer_app_settings where customer_id = $1 and wallet_payment_authorization_enabled',
    [tenantId],
  )
  // A company without a settings row counts as switched off too.
  if (!rows.length) throw new Refusal('Paying with the app is switched off', { code: 'NOT_ACTIVE' })
}

async function debitOf(sql: Sql, walletId: string, chargeId: string): Promise<Debit | undefined> {
  const { rows } = await sql.query<Debit>(
    `select id, -amount as amount, to_jsonb(created_at) #>> '{}' as at from patron_wallet_transactions
     where wallet_id = $1 and idempotency_key = $2`,
    [walletId, chargeId],
  )
  return rows[0]
}

const approval = ({ id, amount, at }: Debit) => ({
  // Short enough to be read out from a slip.
  authorizationId: id.slice(0, 8).toUpperCase(),
  transactionId: id,
  amount,
  authorizedAt: at,
})
