/*
 * Mails the figures of a stored cash-up to the managers of its branch. The database supplies the
 * names for the text and the recipients, while the amounts come from the request's payload and are
 * not compared with the stored row. The cash-up is looked up first, so an unknown one is refused
 * before any mail goes out.
 */
import { z } from 'zod'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'

const amount = z.number().nullish()

export default terminalAction({
  fields: z.object({
    terminalId: z.string().nullish(),
    reconciliationId: z.uuid(),
    userId: z.uuid().nullish(),
    payload: z.object({
      total_cash_sales: amount,
      total_card_sales: amount,
      expected_cash: amount,
      cash_in_drawer: amount,
      card_counted: amount,
      variance: amount,
    }),
  }),
  async run({ sql, fields, place, sendEmail }) {
    // The join on the session's branch makes another branch's cash-up come back as no row.
    // Terminal and person are left joins: without them the row still comes, and the text falls
    // back to general words.
    const { rows: cashUps } = await sql.query<{
      branch: string
      terminal: string | null
      person: string | null
    }>(
      `select b.name as branch, t.terminal_code as terminal, p.full_name as person
       from cash_reconciliations r
       join cash_register_sessions s on s.id = r.session_id and s.branch_id = $2
       join branches b on b.id = s.branch_id
       left join terminals t on t.id = s.terminal_id
       left join profiles p on p.id = r.reconciled_by
       where r.id = $1`,
      [fields.reconciliationId, place.branchId],
    )
    const cashUp = cashUps[0]
    if (!cashUp) throw new Refusal('This cash-up is not known at the branch', { code: 'INVALID' })
    // An assignment without a branch covers all branches of the customer. `distinct` keeps a
    // manager with two matching roles or assignments from being mailed twice.
    const { rows: managers } = await sql.query<{ email: string }>(
      `select distinct p.email from profiles p
       join user_roles r on r.user_id = p.id and r.role in ('customer_admin', 'branch_manager')
       join user_assignments a on a.user_id = p.id and a.customer_id = $1 and (a.branch_id is null or a.branch_id = $2)
       where p.email is not null and not access.is_blocked(p.id)`,
      [place.tenantId, place.branchId],
    )
    // A missing amount reads as zero: null gives "R 0.00", and -12.5 gives "R -12.50".
    const rand = (value: number | null | undefined) => `R ${(value ?? 0).toFixed(2)}`
    const { payload } = fields
    const text = [
      `${cashUp.person ?? 'A member of staff'} has cashed up ${cashUp.terminal ?? 'a till'} at ${cashUp.branch}.`,
      '',
      `Cash sales: ${rand(payload.total_cash_sales)}`,
      `Card sales: ${rand(payload.total_card_sales)}`,
      `Expected in the drawer: ${rand(payload.expected_cash)}`,
      `Counted in the drawer: ${rand(payload.cash_in_drawer)}`,
      `Counted on card slips: ${rand(payload.card_counted)}`,
      `Variance: ${rand(payload.variance)}`,
    ].join('\n')
    for (const { email } of managers) {
      await sendEmail({
        to: email,
        template: 'cash_up',
        subject: `Cash-up at ${cashUp.branch}: ${rand(payload.variance)}`,
        text,
      })
    }
    return {}
  },
})
