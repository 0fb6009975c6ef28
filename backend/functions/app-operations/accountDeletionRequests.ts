import type { Row } from '../../../src/core/writes'
import { centreAction } from './action'
import { anywhereIn, pageFields, readPage } from './pages'

type Request = Pick<
  Row<'patron_deletion_requests'>,
  'id' | 'patron_id' | 'member_code' | 'status' | 'requested_at' | 'estimated_completion_at'
> & { requires_wallet_resolution: boolean; wallet_balance_cents: number }

/** Members who asked to be forgotten. What is left in a wallet holds it up: that money is his. */
export default centreAction({
  right: 'manage_patron_app_global',
  fields: pageFields,
  async run({ sql, scope, fields }) {
    const { rows, total } = await readPage<Request>(
      sql,
      scope,
      {
        rows: `select request.id, request.patron_id, coalesce(request.member_code, profile.member_code) as member_code,
            request.status, requested_at, estimated_completion_at, requested_at as created_at,
            request.status = 'pending' and held.cents > 0 as requires_wallet_resolution, held.cents as wallet_balance_cents
          from patron_deletion_requests as request
          left join patron_app_profiles as profile on profile.patron_id = request.patron_id
          cross join lateral (
            select coalesce(round(sum(amount) * 100), 0)::int as cents
            from patron_wallet_transactions as moved join patron_wallets as wallet on wallet.id = wallet_id
            where wallet.patron_id = profile.id and moved.status = 'posted') as held
          where request.customer_id = $1`,
        columns: ['created_at', 'requested_at', 'estimated_completion_at', 'status'],
        search: anywhereIn('member_code'),
      },
      fields,
    )
    return { requests: rows, total }
  },
})
