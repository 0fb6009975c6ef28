/*
 * Lists a company's wallets with their balances, a page at a time. No balance is read from the
 * wallet: each is summed from its posted transactions, so 12.50 in and 2.25 out give 1025 cents,
 * and a wallet without any gives 0.
 */
import type { Row } from '../../../src/core/writes'
import { centreAction } from './action'
import { pageFields, readPage } from './pages'

type Wallet = Pick<Row<'patron_wallets'>, 'id' | 'status' | 'created_at'> & { balanceCents: number }

/** The company's wallets, and what is in each. */
export default centreAction({
  right: 'manage_patron_app_wallets',
  fields: pageFields,
  async run({ sql, scope, fields }) {
    const { rows, total } = await readPage<Wallet>(
      sql,
      scope,
      {
        rows: `select id, status, created_at, (
            select coalesce(round(sum(amount) * 100), 0)::int from patron_wallet_transactions as moved
            where wallet_id = wallet.id and moved.status = 'posted') as "balanceCents"
          from patron_wallets as wallet where customer_id = $1`,
        columns: ['created_at', 'status', 'balanceCents'],
        // Finds a wallet by the beginning of its id. The id is cast because starts_with takes
        // text, and unlike "like" it knows no wildcards.
        search: (wanted) => `starts_with(id::text, ${wanted})`,
      },
      fields,
    )
    return { wallets: rows, total }
  },
})
