/*
 * Opens or reopens the payment for an agreement's next billing date and returns the payment page
 * for it. The work has two steps: ask puts a pending payment to the gateway, and run receives that
 * answer, locks the agreement, records the outcome and only then writes the payment row. One row
 * per agreement and billing date carries the reference through all tries.
 */
import { z } from 'zod'
import { noteOutcome } from '../../billing/agreementPayments'
import { gatewayOf, type Outcome, paymentPage } from '../../billing/gateway'
import { Refusal, serverFunction } from '../runtime/define'
import { OPERATORS } from './operators'

interface Agreement {
  amount: number
  status: string
  next: string | null
  client: string
  plan: string
  /**
   * Null, like the payment status, until a payment has been opened for the next billing date.
   */
  reference: string | null
  paymentStatus: string | null
}

/**
 * The left join keeps an agreement that has no payment yet. Run appends its lock to this text, so
 * the where clause has to stay last.
 */
const AGREEMENT = `
  select agreement.amount::float as amount, agreement.status, next_billing_date::text as next, customers.name as client,
    plan_name as plan, transaction_reference as reference, payment.status as "paymentStatus"
  from platform_subscriptions as agreement
  join customers on customers.id = customer_id
  left join payment_transactions as payment
    on subscription_id = agreement.id and billing_date is not distinct from next_billing_date
  where agreement.id = $1`

/**
 * Describes the form by which a browser goes to the payment page, to pay an agreement's next period. All tries for a period
 * have one reference, for which the gateway takes money once.
 */
export default serverFunction({
  access: OPERATORS,
  input: z.object({ subscription_id: z.uuid() }),
  async ask({ input, read, setting }): Promise<Outcome | 'no answer' | undefined> {
    const [agreement] = await read<Agreement>(AGREEMENT, [input.subscription_id])
    // Whoever has paid and closed his browser may not have been heard of yet.
    if (agreement?.paymentStatus !== 'pending') return
    // Without a gateway the result is undefined, which run treats as nothing to record; a failed
    // lookup becomes 'no answer' and stops the payment there.
    const gateway = gatewayOf(setting)
    return gateway?.find(agreement.reference!).catch(() => 'no answer' as const)
  },
  async run(call) {
    const { sql, input, answer, pageUrl, keep } = call
    const id = input.subscription_id
    // Read afresh under the lock, as the agreement may have changed since ask looked at it.
    const { rows } = await sql.query<Agreement>(`${AGREEMENT} for update of agreement`, [id])
    const [agreement] = rows
    if (agreement?.status !== 'active') throw new Refusal('Only an active subscription can be paid.')
    const { amount, next, client, plan, reference: known } = agreement
    if (!next) throw new Refusal('This subscription has no next billing date.')
    if (amount <= 0) throw new Refusal('There is nothing to pay for this subscription.')
    if (answer === 'no answer') {
      throw new Refusal('The payment company does not answer just now. Try again in a minute.')
    }
    // Has to precede the insert, whose condition reads the payment's status: a payment just found
    // complete must not be reopened.
    if (known && answer) {
      await noteOutcome(sql, known, answer as Outcome)
      await keep()
    }
    // The new UUID counts only for the first try. If that stored A and a second try brings B, the
    // conflict branch leaves A in place and returns it, with the status pending and the amount
    // brought up to date.
    const { rows: opened } = await sql.query<{ reference: string }>(
      `insert into payment_transactions as payment
         (subscription_id, billing_date, transaction_reference, amount, metadata)
       values ($1, $2, $3, $4, $5)
       on conflict (subscription_id, billing_date) do update
         set status = 'pending', amount = excluded.amount, created_at = now() where payment.status <> 'complete'
       returning transaction_reference as reference`,
      [id, next, crypto.randomUUID(), amount, JSON.stringify({ customer_name: client, plan_name: plan })],
    )
    // A complete row fails the update's condition, so nothing is returned.
    if (!opened[0]) throw new Refusal('This period is paid already.')
    const { reference } = opened[0]
    return paymentPage(call, {
      reference,
      amount,
      description: `${plan}, ${client}`,
      back: pageUrl(`/dashboard?tab=billing&sub=subscriptions&payment=OUTCOME&ref=${reference}`),
      keepsCard: false,
    })
  },
})
