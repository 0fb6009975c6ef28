import { z } from 'zod'
import { serverFunction } from './runtime/define'

/**
 * What became of a payment by card. The browser comes back from the card company with an address that anybody can type, and
 * often before the company's own word is here. Of others' payments nobody learns that there are any.
 */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ reference: z.uuid() }),
  async run({ sql, input, caller }) {
    const { rows } = await sql.query<{ amount: string; isPaid: boolean }>(
      `select c.amount::text, c.settled_at is not null as "isPaid"
       from internal.card_checkouts c join tenant_subscriptions s on s.id = c.tenant_subscription_id
       where c.id = $1 and ($2 or s.tenant_id = any (access.tenants('admin')))`,
      [input.reference, caller.role === 'service_role'],
    )
    const [checkout] = rows
    if (!checkout) return { state: 'unknown' as const }
    return { state: checkout.isPaid ? ('paid' as const) : ('open' as const), amount: Number(checkout.amount) }
  },
})
