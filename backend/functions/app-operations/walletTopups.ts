/*
 * Lists the top-ups that a company's members have started, a page at a time. Top-ups of every
 * status are included, as the query limits them by company alone, so the amounts here don't add up
 * to what was loaded.
 */
import type { Row } from '../../../src/core/writes'
import { centreAction } from './action'
import { anywhereIn, pageFields, readPage } from './pages'

type Topup = Pick<
  Row<'patron_wallet_topups'>,
  | 'id'
  | 'merchant_reference'
  | 'amount_cents'
  | 'provider_mode'
  | 'status'
  | 'ledger_transaction_id'
  | 'created_at'
>

/** What members meant to load, and what the gateway made of it. */
export default centreAction({
  right: 'manage_patron_app_wallets',
  fields: pageFields,
  async run({ sql, scope, fields }) {
    // Searching goes by the merchant reference and nothing else.
    const { rows, total } = await readPage<Topup>(
      sql,
      scope,
      {
        rows: `select id, merchant_reference, amount_cents, provider_mode, status, ledger_transaction_id, created_at
          from patron_wallet_topups where customer_id = $1`,
        columns: ['created_at', 'status', 'amount_cents'],
        search: anywhereIn('merchant_reference'),
      },
      fields,
    )
    return { topups: rows, total }
  },
})
