import { z } from 'zod'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { chargeClient } from '../clients/chargeClient'
import { refusePaidSale } from '../sales/refusePaidSale'

interface Account {
  balance: number
  limit: number
  status: string
  /** What was charged under this id before. */
  charged: number | null
}

/** Tills name a debtor of the company's books by this and his id. */
const DEBTOR = 'fc:'

/** A refusal over the limit also has `balance` and `creditLimit`. */
export default terminalAction({
  fields: z.object({
    accountId: z.union([z.uuid(), z.templateLiteral([DEBTOR, z.uuid()])]),
    amount: z.number().positive(),
    clientChargeId: z.string().min(1),
    saleClientId: z.string().nullish(),
    description: z.string().nullish(),
    createdBy: z.uuid().nullish(),
  }),
  async run({ sql, fields, place, caller }) {
    const { accountId, amount, clientChargeId } = fields
    if (accountId.startsWith(DEBTOR))
      return chargeClient(sql, place, { ...fields, clientId: accountId.slice(DEBTOR.length) })
    // Locked before anything is read: a second till that sends the same charge must find the first.
    await sql.query('select from patron_accounts where id = $1 for no key update', [accountId])
    const { rows } = await sql.query<Account>(
      `select balance, credit_limit as limit, status,
         (select amount from patron_account_transactions
          where account_id = a.id and transaction_type = 'charge' and reference = $3) as charged
       from patron_accounts a where id = $1 and customer_id = $2`,
      [accountId, place.tenantId, clientChargeId],
    )
    const account = rows[0]
    if (!account) throw new Refusal('Account not found', { code: 'NOT_ACTIVE' })
    const { balance, limit, status, charged } = account
    if (charged === amount) return { newBalance: balance, duplicate: true }
    if (charged !== null) {
      throw new Refusal(`This sale was charged before, with R${charged.toFixed(2)}`, { code: 'INVALID' })
    }
    await refusePaidSale(sql, fields.saleClientId, 'account')
    if (status !== 'active') throw new Refusal(`Account is ${status}`, { code: 'NOT_ACTIVE' })
    if (Math.round((balance + amount) * 100) > Math.round(limit * 100)) {
      const more = { code: 'OVER_LIMIT', balance, creditLimit: limit }
      throw new Refusal(`Over credit limit (R${limit.toFixed(2)})`, more)
    }
    const inserted = await sql.query<{ newBalance: number }>(
      `insert into patron_account_transactions
         (account_id, transaction_type, amount, reference, description, created_by)
       values ($1, 'charge', $2, $3, $4, internal.known_person($5, $6))
       returning balance_after as "newBalance"`,
      [
        accountId,
        amount,
        clientChargeId,
        fields.description ?? 'POS Sale — charged to account',
        // A till says who stood at it. Anybody else speaks for himself.
        (place.terminalId ? fields.createdBy : caller.userId) ?? null,
        place.tenantId,
      ],
    )
    return { newBalance: inserted.rows[0]!.newBalance, duplicate: false }
  },
})
