/*
 * Lists the separate payments behind a settlement, a page at a time. settledPeriod gives the
 * stores and the period, LINES selects the payments within them, and readPage runs that query with
 * the search and the page that were asked for. LINES is exported because the list per member
 * groups the same lines, so a change to its columns or conditions changes both lists.
 */
import { z } from 'zod'
import { centreAction } from './action'
import { anyOf, anywhereIn, highestFirst, pageFields, readPage, withNumber } from './pages'
import { periodFields, settledPeriod } from './settledPeriod'

export interface SettlementLine {
  id: string
  /** Empty once the store is gone. */
  branch_name: string
  occurred_at: string
  /**
   * Paid from the wallet, or an order in the app.
   */
  kind: 'wallet' | 'app_order'
  /** Missing for who had no account, or has been forgotten. */
  patron_name: string
  /**
   * Empty as well for a placeholder number that begins with "legacy-" or "deleted-", so that it
   * isn't shown as a phone number.
   */
  patron_phone: string
  reference: string
  /**
   * In rand, and below zero for what went back.
   */
  amount: number
}

/** Each payment that is settled with a store, and what went back of it. $2 to $4 are stores and period. */
export const LINES = `select paid.id, paid.branch_id, patron_id, coalesce(branches.name, '') as branch_name, occurred_at, kind,
    coalesce(patrons.name, '') as patron_name,
    case when phone_number !~ '^(legacy|deleted)-' then phone_number else '' end as patron_phone,
    coalesce(reference, '') as reference, amount
  from internal.app_redemptions as paid
  left join branches on branches.id = paid.branch_id
  left join patrons on patrons.id = patron_id
  where paid.customer_id = $1 and ($2::uuid[] is null or paid.branch_id = any ($2))
    and occurred_at >= $3 and occurred_at < $4`

export default centreAction({
  right: 'manage_patron_app_wallets',
  openToFranchisees: true,
  fields: z.object({ ...pageFields.shape, ...periodFields.shape, sort: highestFirst('occurred_at') }),
  async run({ sql, scope, fields }) {
    const { branchIds, from, before } = settledPeriod(scope, fields)
    // The three params fill $2 to $4 in this order; $1, the company, is left to readPage, which
    // gets the scope. The search names columns as LINES puts them out, where missing names and
    // references are already empty strings.
    const { rows, total } = await readPage<SettlementLine>(
      sql,
      scope,
      {
        rows: LINES,
        params: [branchIds, from, before],
        columns: ['occurred_at', 'branch_name', 'kind', 'patron_name', 'reference', 'amount'],
        search: anyOf(
          anywhereIn(`concat_ws(' ', patron_name, patron_phone, branch_name, reference)`),
          withNumber('patron_phone'),
        ),
      },
      fields,
    )
    return { lines: rows, total }
  },
})
