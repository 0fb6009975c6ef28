/*
 * Sends the link of a stock count by text message. The link is found only where the caller may
 * take stock in its branch, and it has to be still valid and below the limit of sends. The address
 * in the message is built anew from the token, once its digest matches the stored one. A send
 * counts once, even where the PIN makes it two messages.
 */
import { z } from 'zod'
import { isE164Phone, normalizePhoneE164 } from '../../../src/shared/phone'
import { digestOf } from '../codes/secrets'
import { Refusal, serverFunction } from '../runtime/define'

/** Each costs money, and goes to whatever number was typed. */
const MOST_SENDS = 3

interface Link {
  hash: string
  pin: string | null
  sends: number
  isGood: boolean
  number: string
  branch: string
  companyId: string
}

/** Texts the link of a count to who shall help, and its PIN in a message of its own. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ link_id: z.uuid(), phone: z.string(), url: z.string() }),
  async run({ sql, sendSms, pageUrl, input }) {
    // The lock makes sends of one link wait for each other, so two at once can't both take the
    // last one left.
    const { rows } = await sql.query<Link>(
      `select token_hash as hash, pin, sms_sends as sends, revoked_at is null and expires_at > now() as "isGood",
         stocktake_number as number, branches.name as branch, branches.customer_id as "companyId"
       from stocktake_count_links as link
       join stocktakes as count on count.id = stocktake_id
       join branches on branches.id = count.branch_id
       where link.id = $1 and count.branch_id = any (access.branches('manager', '{do_stocktake}'))
       for no key update of link`,
      [input.link_id],
    )
    const link = rows[0]
    if (!link) throw new Refusal('You have no right to send this link.', {}, 403)
    const to = normalizePhoneE164(input.phone)
    if (!isE164Phone(to)) throw new Refusal('Enter a mobile number, such as 082 123 4567.', {}, 400)
    if (!link.isGood) throw new Refusal('This link no longer works. Make a new one.', {}, 409)
    if (link.sends >= MOST_SENDS) {
      throw new Refusal(`This link was sent ${MOST_SENDS} times already. Make a new one.`, {}, 429)
    }
    // Only the link itself: what else is sent in the store's name could lead anywhere.
    const token = input.url.split('/').at(-1) ?? ''
    // The token is whatever follows the last slash, so an address with a query or a closing slash
    // is refused here.
    if ((await digestOf(token)) !== link.hash)
      throw new Refusal('This is not the address of the link.', {}, 400)

    await sql.query('update stocktake_count_links set sms_sends = sms_sends + 1 where id = $1', [
      input.link_id,
    ])
    await sendSms({
      to,
      companyId: link.companyId,
      text: `Please help count stock for ${link.branch} (${link.number}). Open: ${pageUrl(`/count/${token}`)}`,
    })
    if (link.pin) {
      const text = `Your PIN for the stock count: ${link.pin}`
      await sendSms({ to, text, companyId: link.companyId })
    }
    // `link.sends` was read before the update, hence the further 1: after the first send, 3 - 0 -
    // 1 = 2 remain.
    return {
      success: true,
      messages_sent: link.pin ? 2 : 1,
      phone: to,
      sends_remaining: MOST_SENDS - link.sends - 1,
    }
  },
})
