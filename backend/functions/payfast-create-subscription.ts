import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { Refusal, serverFunction } from './runtime/define'
import { owedRuns } from './subscriptions/cardCheckout'
import { ownSubscription } from './subscriptions/ownSubscription'

const OWING = ['past_due', 'suspended']

/** Describes the form by which a browser goes to the payment page: first what is owed, then every billing day. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ tenant_subscription_id: z.uuid() }),
  async run(call) {
    const { sql, input, setting, request } = call
    const id = input.tenant_subscription_id
    const { status } = await ownSubscription(call, id)
    if (setting('CARD_CHECKOUT') !== 'practice') {
      throw new Refusal('Paying by card is not set up on this server. Contact support to pay another way.')
    }
    const checkout = randomUUID()
    const { rows } = await sql.query<{ amount: string; plan: string | null }>(
      `insert into internal.card_checkouts (id, tenant_subscription_id, amount)
       select $1, $2, coalesce(sum(amount), 0) from (${owedRuns('$2', 'now()')}) as owed
       returning amount::text,
         (select p.name from tenant_subscriptions s join subscription_plans p on p.id = s.plan_id where s.id = $2) as plan`,
      [checkout, id],
    )
    const { amount, plan } = rows[0]!
    // Else entering a card would be all it takes to go on without paying.
    if (Number(amount) === 0 && OWING.includes(status)) {
      throw new Refusal('No unpaid bill is on record here. Contact support to go on.')
    }
    return {
      payment_url: new URL('/functions/v1/practice-checkout', request.url).href,
      payment_data: {
        m_payment_id: checkout,
        item_name: `${plan ?? 'Subscription'}, paid by card`,
        amount,
      },
    }
  },
})
