import { z } from 'zod'
import { serverFunction } from '../runtime/define'

/**
 * What became of a payment by card. The browser comes back from the card company with an address that anybody can type, and
 * often before the company's own word is here. Of others' payments nobody learns that there are any.
 */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ reference: z.uuid() }),
  async run({ sql, input, caller }) {
    const { rows } = await sql.query<{ amount: string; isPaid: boolean }>(
      `select amount::text, is_paid as "isPaid" from (
         select id, tenant_subscription_id, amount, paid_at is not null as is_paid from subscription_billing_runs
         union all
         select id, tenant_subscription_id, 0, settled_at is not null from internal.card_checkouts) as payment
       join tenant_subscriptions as subscription on subscription.id = tenant_subscription_id
       where payment.id = $1 and ($2 or tenant_id = any (access.tenants('admin')))`,
      [input.reference, caller.role === 'service_role'],
    )
    const [payment] = rows
    if (!payment) return { state: 'unknown' as const }
    return { state: payment.isPaid ? ('paid' as const) : ('open' as const), amount: Number(payment.amount) }
  },
})
