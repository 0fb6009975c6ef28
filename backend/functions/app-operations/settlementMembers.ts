/*
 * Sums up the settled payments per member and store, a page at a time. It wraps LINES in a "group
 * by", so the same stores, period and blanked phone numbers apply as in the list of single
 * payments, and the params have to keep the order that LINES expects.
 */
import { z } from 'zod'
import { centreAction } from './action'
import { anyOf, anywhereIn, highestFirst, pageFields, readPage, withNumber } from './pages'
import { periodFields, settledPeriod } from './settledPeriod'
import { LINES } from './settlementLines'

interface Redeemer {
  /**
   * Store and member joined by a slash. concat_ws skips a null, so once the store is gone only the
   * member's id is left.
   */
  id: string
  branch_name: string
  patron_name: string
  patron_phone: string
  /**
   * What is left after refunds: a payment of 100 with 20 sent back gives an amount of 80 and a
   * count of 1.
   */
  amount: number
  /** His payments. What went back isn't one. */
  count: number
}

/** Who has paid how much at which store. */
export default centreAction({
  right: 'manage_patron_app_wallets',
  openToFranchisees: true,
  fields: z.object({ ...pageFields.shape, ...periodFields.shape, sort: highestFirst('amount') }),
  async run({ sql, scope, fields }) {
    const { branchIds, from, before } = settledPeriod(scope, fields)
    const { rows, total } = await readPage<Redeemer>(
      sql,
      scope,
      {
        rows: `select concat_ws('/', branch_id, patron_id) as id, branch_name, patron_name, patron_phone,
            sum(amount) as amount, count(*) filter (where amount > 0) as count
          from (${LINES}) as line group by branch_id, patron_id, branch_name, patron_name, patron_phone`,
        params: [branchIds, from, before],
        columns: ['branch_name', 'patron_name', 'amount', 'count'],
        search: anyOf(
          anywhereIn(`concat_ws(' ', patron_name, patron_phone, branch_name)`),
          withNumber('patron_phone'),
        ),
      },
      fields,
    )
    return { members: rows, total }
  },
})
