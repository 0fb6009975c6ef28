/*
 * Books a pay-out from the drawer by handing the till's fields to the database function
 * `pos_register_drawer_payout`. A pay-out that names another branch than the terminal's is refused
 * before anything is written. The row that the function returns goes back as `payout`.
 */
import { z } from 'zod'
import type { Row } from '../../../src/core/writes'
import { Refusal } from '../runtime/define'
import { terminalAction } from './action'
import { jsonRows } from './rows'

const id = z.uuid().nullish().default(null)
const text = z.string().nullish().default(null)

const payout = z.object({
  p_terminal_id: id,
  p_branch_id: z.uuid(),
  p_trading_date: z.iso.date(),
  p_kind: z.string(),
  p_amount: z.number().positive(),
  p_reason: text,
  p_reference: text,
  p_supplier_id: id,
  p_petty_cash_account_id: id,
  p_expense_account_id: id,
  p_banking_destination: text,
  p_banking_bag_number: text,
  p_manager_approval_id: id,
  p_client_payout_id: text,
})

/** As the procedure `pos_register_drawer_payout`, for terminals on which nobody is signed in. */
export default terminalAction({
  fields: z.object({ payout }),
  async run({ sql, fields, place }) {
    if (fields.payout.p_branch_id !== place.branchId) {
      throw new Refusal('This pay-out belongs to another branch', { code: 'OTHER_BRANCH' })
    }
    // The names are those of the schema above, never the caller's.
    const names = Object.keys(payout.shape) as (keyof typeof payout.shape)[]
    // Placeholders are numbered by the position in `names` and the values are picked from that
    // same list, so both have to come from it. The first name gets $1 and the first value.
    const [row] = await jsonRows<Row<'drawer_payouts'>>(
      sql,
      `select * from pos_register_drawer_payout(${names.map((name, at) => `${name} => $${at + 1}`)})`,
      names.map((name) => fields.payout[name]),
    )
    return { payout: row! }
  },
})
