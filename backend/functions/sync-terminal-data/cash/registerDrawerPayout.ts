import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'
import { refuseCountedPayout } from './countedPayout'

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
  p_made_at: z.iso.datetime({ offset: true }).nullish().default(null),
})

/** As the procedure `pos_register_drawer_payout`, for terminals on which nobody is signed in. */
export default terminalAction({
  fields: z.object({
    payout,
    /** The pay-out that this one corrects. It is taken back with it, or stays when this one is refused. */
    replaces: z.string().nullish(),
    staffId: z.uuid().nullish(),
  }),
  async run({ sql, fields, place, caller }) {
    if (fields.payout.p_branch_id !== place.branchId) {
      throw new Refusal('This pay-out belongs to another branch', { code: 'OTHER_BRANCH' })
    }
    const staffId = place.terminalId ? (fields.staffId ?? null) : caller.userId
    let isCounted = false
    if (fields.replaces) {
      await refuseCountedPayout(sql, place, fields.replaces)
      const { rows } = await sql.query<{ isCounted: boolean }>(
        'select internal.void_drawer_payout($1, $2, internal.known_staff($3, $2)) as "isCounted"',
        [fields.replaces, place.branchId, staffId],
      )
      isCounted = rows[0]!.isCounted
    }
    // The names are those of the schema above, never the caller's.
    const names = Object.keys(payout.shape) as (keyof typeof payout.shape)[]
    const [row] = await jsonRows<Row<'drawer_payouts'>>(
      sql,
      `select * from pos_register_drawer_payout(${names.map((name, at) => `${name} => $${at + 1}`)})`,
      names.map((name) => fields.payout[name]),
    )
    // It was taken back before it arrived. A till of an earlier release reads the row and counts it until its next pull.
    const isVoided = !row?.id
    if (isCounted && !isVoided) {
      await sql.query(
        `select internal.post_count_difference(payout, -amount, internal.known_staff($2, branch_id))
         from drawer_payouts as payout where id = $1`,
        [row.id, staffId],
      )
    }
    return { payout: isVoided ? voidedRow(fields.payout) : row, isVoided }
  },
})

const voidedRow = (given: z.output<typeof payout>): Row<'drawer_payouts'> => ({
  id: given.p_client_payout_id!,
  client_payout_id: given.p_client_payout_id,
  branch_id: given.p_branch_id,
  terminal_id: given.p_terminal_id,
  trading_date: given.p_trading_date,
  kind: given.p_kind,
  amount: given.p_amount,
  reason: given.p_reason,
  reference: given.p_reference,
  supplier_id: given.p_supplier_id,
  petty_cash_account_id: given.p_petty_cash_account_id,
  expense_account_id: given.p_expense_account_id,
  banking_destination: given.p_banking_destination,
  banking_bag_number: given.p_banking_bag_number,
  manager_approval_id: null,
  made_at: given.p_made_at,
  created_at: new Date().toISOString(),
})
