import { z } from 'zod'
import { answerOf, askLinkedShop, receiverOf } from '../../storefront/linked'
import { askShop } from '../../storefront/shop'
import { serverFunction } from '../runtime/define'

const TOPICS = ['order.created', 'order.updated', 'order.deleted']

interface Hook {
  id: number
  delivery_url?: string
}

/** Has a web shop tell of its orders. The notices that it was asked for before end once the new ones are there. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ branchId: z.uuid() }),
  ask: ({ input, request, read, setting }) =>
    askLinkedShop({ read, setting }, input, async (shop, calls, { id, webhookSecret: secret }) => {
      const receiver = receiverOf(request, setting)
      const { reply: before } = await askShop<Hook[]>(shop, calls, 'webhooks.list', 'webhooks?per_page=100')
      const created: string[] = []
      for (const topic of TOPICS) {
        const body = {
          name: `Tillora ${topic}`,
          topic,
          secret,
          delivery_url: `${receiver}?store_id=${id}`,
          status: 'active',
        }
        await askShop(shop, calls, 'webhooks.create', 'webhooks', { method: 'POST', body })
        created.push(topic)
      }
      // A shop may serve several branches. What leads to a link that was cut leads nowhere.
      const others = await read<{ id: string }>('select id from woocommerce_stores where id <> $1', [id])
      const isOurs = (url = '') =>
        url.includes('/woocommerce-webhook-receiver') && !others.some((other) => url.includes(other.id))
      for (const hook of before.filter(({ delivery_url }) => isOurs(delivery_url))) {
        await askShop(shop, calls, 'webhooks.delete', `webhooks/${hook.id}?force=true`, { method: 'DELETE' })
      }
      return created
    }),
  async run(call): Promise<{ ok: true; created: string[] }> {
    const { linked, answer } = await answerOf<string[]>(call)
    // What came before the shop told of it is asked for.
    await call.sql.query(
      'update woocommerce_stores set webhooks_registered_at = now(), next_ask_at = now() where id = $1',
      [linked.id],
    )
    return { ok: true, created: answer }
  },
})
