import type { Sql } from '../../db/database'

/**
 * The bills that are due and unpaid, since the last one that was paid: an older one was settled by another try. Both
 * arguments are SQL.
 */
export const owedRuns = (subscriptionId: string, until: string): string => `
  select id, amount from subscription_billing_runs r
  where r.tenant_subscription_id = ${subscriptionId} and r.status in ('failed', 'pending')
    and r.created_at <= ${until} and r.billing_date <= internal.day_of(${until})
    and not exists (
      select from subscription_billing_runs paid
      where paid.tenant_subscription_id = r.tenant_subscription_id
        and paid.status in ('paid', 'manual_confirmed') and paid.billing_date > r.billing_date)`

/**
 * Once it is paid, the service goes on. A second word about the same payment changes nothing, and a card that was only
 * entered anew moves no billing day.
 */
export async function settleCheckout(sql: Sql, id: string): Promise<void> {
  const { rows } = await sql.query<{ tenant_subscription_id: string; amount: string }>(
    `update internal.card_checkouts set settled_at = now() where id = $1 and settled_at is null
     returning tenant_subscription_id, amount::text`,
    [id],
  )
  if (!rows[0]) return
  const { tenant_subscription_id: subscriptionId, amount } = rows[0]
  await sql.query(
    `update subscription_billing_runs set status = 'paid', notes = 'Paid by card'
     where id in (select id from (
       ${owedRuns('$1', '(select created_at from internal.card_checkouts where id = $2)')}) as owed)`,
    [subscriptionId, id],
  )
  await sql.query(
    `update subscription_failed_charges set resolved_at = now()
     where tenant_subscription_id = $1 and resolved_at is null`,
    [subscriptionId],
  )
  await sql.query(
    `update tenant_subscriptions
     set status = 'active', payment_method = 'payfast', suspended_at = null, grace_deadline = null,
       first_payment_date = coalesce(first_payment_date, case when $2::numeric > 0 then internal.day_of(now()) end),
       next_billing_date = case
         when $2::numeric > 0 and next_billing_date <= internal.day_of(now()) then
           (next_billing_date + case billing_cycle when 'yearly' then interval '1 year' else interval '1 month' end)::date
         else coalesce(next_billing_date, internal.day_of(now())) end
     where id = $1 and status <> 'cancelled'`,
    [subscriptionId, Number(amount)],
  )
}
