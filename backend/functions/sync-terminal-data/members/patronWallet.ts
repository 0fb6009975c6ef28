/*
 * Finds a member's wallet within one company and adds up what is in it. The balance is the sum of
 * the posted rows, so callers that spend must lock the wallet before they read it.
 */
import type { Sql } from '../../../db/database'

export interface Wallet {
  id: string
  status: string
  memberName: string | null
  memberPhone: string | null
}

/** The wallet belongs to the member's profile in the customer app, the till knows the member. */
export async function findWallet(sql: Sql, patronId: string, tenantId: string): Promise<Wallet | undefined> {
  // The oldest wallet wins if there are several. Name and phone come from the app profile, or from
  // the member where the profile has none.
  const { rows } = await sql.query<Wallet>(
    `select w.id, w.status, coalesce(p.full_name, m.name) as "memberName",
       coalesce(p.phone, m.phone_number) as "memberPhone"
     from patron_wallets w
     join patron_app_profiles p on p.id = w.patron_id
     join patrons m on m.id = p.patron_id
     where m.id = $1 and w.customer_id = $2 and m.customer_id = $2
     order by w.created_at limit 1`,
    [patronId, tenantId],
  )
  return rows[0]
}

export async function walletBalance(sql: Sql, walletId: string): Promise<number> {
  // A wallet without posted rows gives 0, not null.
  const { rows } = await sql.query<{ balance: number }>(
    `select coalesce(sum(amount), 0) as balance from patron_wallet_transactions
     where wallet_id = $1 and status = 'posted'`,
    [walletId],
  )
  return rows[0]!.balance
}
