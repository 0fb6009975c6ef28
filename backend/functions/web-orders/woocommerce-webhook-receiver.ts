import { timingSafeEqual } from 'node:crypto'
import { z } from 'zod'
import { tryNotice } from '../../storefront/notices'
import { Refusal, serverFunction } from '../runtime/define'

/** Signed by the shop over the body as it was sent, with the secret that both know. */
async function isSigned(body: ArrayBuffer, secret: string, signature: string | null): Promise<boolean> {
  const key = await crypto.subtle.importKey(
    'raw',
    new TextEncoder().encode(secret),
    { name: 'HMAC', hash: 'SHA-256' },
    false,
    ['sign'],
  )
  const expected = Buffer.from(await crypto.subtle.sign('HMAC', key, body))
  const given = Buffer.from(signature ?? '', 'base64')
  return given.length === expected.length && timingSafeEqual(given, expected)
}

/** Hears from web shops that an order has come or changed. */
export default serverFunction({
  access: 'anyone',
  // What a shop sends is judged when it is taken in: a notice that was refused would never come again.
  input: z.record(z.string(), z.unknown()),
  async run({ request, sql, keep, input }) {
    const body = await request.arrayBuffer()
    const text = new TextDecoder().decode(body.slice(0, 40))
    // The shop tries the address before it has anything to say, and doesn't sign that.
    if (/^webhook_id=\d+$/.test(text.trim())) return { ok: true }
    const storeId = z.uuid().safeParse(new URL(request.url).searchParams.get('store_id'))
    const { rows: stores } = await sql.query<{ secret: string | null }>(
      'select webhook_secret as secret from woocommerce_stores where id = $1',
      [storeId.data ?? null],
    )
    const secret = stores[0]?.secret
    if (!secret || !(await isSigned(body, secret, request.headers.get('x-wc-webhook-signature')))) {
      throw new Refusal('This notice is not signed by a store that is linked here.', {}, 401)
    }
    const notice = {
      storeId: storeId.data!,
      topic: request.headers.get('x-wc-webhook-topic'),
      payload: input,
    }
    const { rows } = await sql.query<{ id: string }>(
      'insert into woocommerce_webhook_events (store_id, topic, payload) values ($1, $2, $3) returning id',
      [notice.storeId, notice.topic, JSON.stringify(notice.payload)],
    )
    await keep()
    await tryNotice(sql, { id: rows[0]!.id, ...notice })
    return { ok: true }
  },
})
