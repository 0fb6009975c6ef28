import { z } from 'zod'
import { paymentPage } from '../../billing/gateway'
import { Refusal, serverFunction } from '../runtime/define'
import { ownSubscription } from './ownSubscription'

/** Describes the form by which a browser goes to the payment page: what is owed is paid there, and the card kept. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ tenant_subscription_id: z.uuid() }),
  async run(call) {
    const { sql, input, pageUrl } = call
    const id = input.tenant_subscription_id
    await ownSubscription(call, id)
    const { rows } = await sql.query<{
      checkout: { reference: string; amount: number } | null
      plan: string | null
    }>(
      `select internal.open_checkout($1) as checkout,
         (select name from subscription_plans as plan join tenant_subscriptions as subscription on plan_id = plan.id
          where subscription.id = $1) as plan`,
      [id],
    )
    const { checkout, plan } = rows[0]!
    // Else entering a card would be all it takes to go on without paying.
    if (!checkout) throw new Refusal('No unpaid bill is on record here. Contact support to go on.')
    return paymentPage(call, {
      ...checkout,
      description: `${plan ?? 'Subscription'}, paid by card`,
      back: pageUrl(`/billing/OUTCOME?ref=${checkout.reference}`),
      keepsCard: true,
    })
  },
})
