import type { Row } from '../../../src/core/writes'
import { centreAction } from './action'
import { pageFields, readPage } from './pages'

type Entry = Pick<
  Row<'patron_wallet_transactions'>,
  'id' | 'created_at' | 'wallet_id' | 'transaction_type' | 'amount' | 'status' | 'reason'
> & { lacksSale: boolean }

/**
 * Every movement of the company's wallets. Tills charge a wallet before they send the sale: when it hasn't come a day later and
 * the money wasn't given back, the member has paid for something that no store knows of.
 */
export default centreAction({
  right: 'manage_patron_app_wallets',
  fields: pageFields,
  async run({ sql, scope, fields }) {
    const { rows, total } = await readPage<Entry>(
      sql,
      scope,
      {
        rows: `select moved.id, moved.created_at, wallet_id, transaction_type, amount, moved.status, reason,
            (transaction_type = 'purchase' and moved.created_at < now() - interval '1 day'
              and not exists (select from sales where client_sale_id = substr(idempotency_key, 5))
              and not exists (
                select from patron_wallet_transactions as back
                where back.wallet_id = moved.wallet_id and back.idempotency_key = 'back_' || moved.idempotency_key)
            ) is true as "lacksSale"
          from patron_wallet_transactions as moved join patron_wallets as wallet on wallet.id = wallet_id
          where customer_id = $1`,
        columns: ['created_at', 'transaction_type', 'amount', 'status', 'lacksSale'],
        // Among all movements, ids would be compared for seconds.
        search: (wanted) => `wallet_id = any (array(
          select id from patron_wallets where customer_id = $1 and starts_with(id::text, ${wanted})))`,
      },
      fields,
    )
    return { entries: rows, total }
  },
})
