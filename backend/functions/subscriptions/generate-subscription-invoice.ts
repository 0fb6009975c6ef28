/*
 * Issues a pro forma or a tax invoice for one subscription and marks it for mailing. The
 * subscription row is locked first, then one of two finders picks the billing run: the one still
 * to be paid for a pro forma, the latest paid one for a tax invoice. The database issues the
 * document from that run, and the reply gives its number and the mail address on record.
 */
import { z } from 'zod'
import type { Sql } from '../../db/database'
import { Refusal, serverFunction } from '../runtime/define'
import { OPERATORS } from './operators'

interface Subscription {
  id: string
  /**
   * True from the moment a cancellation is requested, even while the notice still runs.
   */
  hasEnded: boolean
  next: string | null
  mailedTo: string | null
}

/** The bill of a pro forma: the one that is open, or else that of the next period. */
async function billToPay(sql: Sql, { id, hasEnded, next }: Subscription): Promise<string> {
  // What was agreed since it was opened shows at once.
  const { rows: open } = await sql.query<{ id: string; amount: number }>(
    `select counted.id, counted.amount::float from (
       select id from subscription_billing_runs
       where tenant_subscription_id = $1 and status in ('pending', 'failed') order by billing_date limit 1) as run
     cross join lateral internal.recount_bill(run.id) as counted
     where counted.status <> 'cancelled'`,
    [id],
  )
  // A recounted amount of 0 counts as no open bill and falls through to the next period. An open
  // bill with an amount is returned before the checks below, so it can still be billed after a
  // cancellation.
  if (open[0]?.amount) return open[0].id
  if (hasEnded) throw new Refusal('This subscription was cancelled: nothing more falls due.')
  if (!next) throw new Refusal('Give this subscription its next billing date first.')
  // The bill is opened only if its total is above 0. A total of 0 gives a null run, and so does a
  // null total, because comparing null with 0 is not true.
  const { rows } = await sql.query<{ total: number | null; run: string | null }>(
    `select (bill ->> 'total')::float as total,
       case when (bill ->> 'total')::numeric > 0 then internal.open_bill($1, $2, bill) end as run
     from internal.subscription_bill($1) as bill`,
    [id, next],
  )
  const { total, run } = rows[0]!
  // Must come before the check of the run, which is null in this case too and would report a
  // missing price as a free subscription.
  if (total === null) throw new Refusal('No price has been agreed for this subscription yet.')
  if (!run) throw new Refusal('This subscription costs nothing.')
  return run
}

/**
 * Bills of 0 are skipped, so a free period never hides the last one that cost something.
 */
async function billThatIsPaid(sql: Sql, { id }: Subscription): Promise<string> {
  const { rows } = await sql.query<{ id: string }>(
    `select id from subscription_billing_runs
     where tenant_subscription_id = $1 and status in ('paid', 'manual_confirmed') and amount > 0
     order by billing_date desc limit 1`,
    [id],
  )
  if (!rows[0]) throw new Refusal('Nothing has been paid for this subscription yet. Issue a pro forma.')
  return rows[0].id
}

/** Issues what the clock would issue later, and mails it again where it stands already. */
export default serverFunction({
  access: OPERATORS,
  input: z.object({ tenant_subscription_id: z.uuid(), document_type: z.enum(['proforma', 'tax_invoice']) }),
  async run({ sql, input }) {
    // Locks the subscription alone: PostgreSQL refuses to lock the optional side of a left join. A
    // blank billing address falls back to the contact address.
    const { rows } = await sql.query<Subscription>(
      `select subscription.id, next_billing_date::text as next,
         subscription.status = 'cancelled' or cancellation_requested_at is not null as "hasEnded",
         coalesce(nullif(trim(billing_email), ''), contact_email) as "mailedTo"
       from tenant_subscriptions as subscription
       join customers on customers.id = tenant_id
       left join debtor_billing_profiles as profile using (tenant_id)
       where subscription.id = $1 for update of subscription`,
      [input.tenant_subscription_id],
    )
    const [subscription] = rows
    if (!subscription) throw new Refusal('This subscription no longer exists.')
    const find = input.document_type === 'proforma' ? billToPay : billThatIsPaid
    // The finder is awaited while the arguments are built, so its refusal comes before anything is
    // issued.
    const { rows: issued } = await sql.query<{ id: string; invoice_number: string }>(
      'select id, invoice_number from internal.issue_subscription_document($1, $2)',
      [await find(sql, subscription), input.document_type],
    )
    const { id, invoice_number } = issued[0]!
    // Whoever asks for it by hand wants it sent, whatever the company gets by itself.
    await sql.query('update subscription_invoices set mail_wanted_at = now() where id = $1', [id])
    return { invoice_number, mailed_to: subscription.mailedTo }
  },
})
