/*
 * Plays the payment page in two rounds of the same address. A form without an answer is shown back
 * with two buttons; the form of that page posts the id and the answer, which settles the checkout
 * or not and sends the browser on to the billing pages.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from './runtime/define'
import { settleCheckout } from './subscriptions/cardCheckout'

/**
 * Stands for the payment page on a local start: it takes no card, shows what it was sent, and believes whoever says that he
 * has paid. Anywhere else it would give the service away.
 */
export default serverFunction({
  access: 'anyone',
  input: z.object({}),
  async run({ sql, request, setting }) {
    if (setting('CARD_CHECKOUT') !== 'practice') throw new Refusal('There is no such page here.', {}, 404)
    // Matches both form encodings, urlencoded and multipart. Other bodies are refused here, since
    // formData() would throw on them.
    if (!request.headers.get('content-type')?.includes('form')) throw new Refusal('Nothing is to be paid.')
    const fields = new Map([...(await request.formData())].map(([name, value]) => [name, String(value)]))
    const id = z.uuid().safeParse(fields.get('m_payment_id'))
    if (!id.success) throw new Refusal('Nothing is to be paid.')
    if (!fields.has('answer')) return page(fields)
    // Any answer but "pay" counts as cancelled and leaves the checkout as it was.
    const isPaid = fields.get('answer') === 'pay'
    if (isPaid) await settleCheckout(sql, id.data)
    const location = `/billing/${isPaid ? 'success' : 'cancelled'}?ref=${id.data}`
    // With 303 the browser fetches the next page by GET, so reloading that page doesn't post the
    // answer again.
    return new Response(null, { status: 303, headers: { location } })
  },
})

/**
 * One pass over the text, so the & of a replacement isn't escaped again: "<b" becomes "&#60;b".
 */
const escaped = (text: string) => text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)

function page(fields: Map<string, string>): Response {
  const rows = [...fields].map(([name, value]) => `<dt>${escaped(name)}</dt><dd>${escaped(value)}</dd>`)
  // The id is there: run has checked it as a UUID before it calls this.
  const id = escaped(fields.get('m_payment_id')!)
  const html = `<!doctype html>
<html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Practice payment</title>
<style>
  body { font: 16px/1.5 system-ui, sans-serif; max-width: 26rem; margin: 10vh auto; padding: 0 1rem; color: #111827 }
  dt { color: #4b5563; font-size: 12px } dd { margin: 0 0 12px; overflow-wrap: anywhere }
  button { font: inherit; min-height: 44px; padding: 0 1rem; border: 1px solid #9ca3af; border-radius: 8px; background: #fff }
  button[value=pay] { background: #1d4ed8; border-color: #1d4ed8; color: #fff }
</style>
<h1>Practice payment</h1>
<p>No card is charged here. This page stands for that of the card company.</p>
<dl>${rows.join('')}</dl>
<form method="post"><input type="hidden" name="m_payment_id" value="${id}">
  <button name="answer" value="pay">Confirm payment</button>
  <button name="answer" value="cancel">Cancel</button>
</form></html>`
  return new Response(html, { headers: { 'content-type': 'text/html; charset=utf-8' } })
}
