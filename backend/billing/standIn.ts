import { isSigned, SIGNATURE, signatureOf } from '../functions/delivery/signature'
import { type Charge, type Outcome, type PaymentNotice, signForm } from './gateway'

/*
 * The payment gateway of a local start, of tests and of drills. It takes no money and says who would have paid what. On its
 * page somebody confirms or declines, and says how his card will behave from then on.
 */

interface Payment extends Outcome {
  amount: number
}

/** What it does instead of answering a charge; the payment itself has been made or not. */
export type Trouble = 'lost question' | 'lost answer' | 'refusal'

export class StandInGateway {
  readonly payments = new Map<string, Payment>()
  /** How often each reference has brought money. More than once would be the fault that all this is there to prevent. */
  readonly taken = new Map<string, number>()

  constructor(
    private readonly key: string,
    private readonly trouble: (charge: Charge) => Trouble | null = () => null,
  ) {}

  async answer(
    request: Request,
    action: string,
    notify: (notice: PaymentNotice) => Promise<unknown>,
  ): Promise<Response> {
    if (action === 'pay') {
      const fields = [...(await request.formData())].map(([name, value]) => [name, String(value)] as const)
      return this.page(new Map(fields), notify)
    }
    if (!(await isSigned({ request: request.clone() as Request, secret: this.key }))) {
      return Response.json({ error: 'The signature is wrong.' }, { status: 401 })
    }
    const message = await request.json()
    if (action === 'find') return Response.json(this.payments.get(message.reference) ?? { state: 'none' })
    return this.charge(message as Charge)
  }

  private charge(charge: Charge): Response {
    const trouble = this.trouble(charge)
    if (trouble === 'lost question') return Response.json({}, { status: 502 })
    const outcome = this.take(charge, trouble !== 'refusal' && charge.token !== DECLINED)
    return trouble === 'lost answer' ? Response.json({}, { status: 504 }) : Response.json(outcome)
  }

  private take({ reference, amount }: Pick<Charge, 'reference' | 'amount'>, isPaid: boolean): Payment {
    const known = this.payments.get(reference)
    if (known?.state === 'paid') return known
    const payment: Payment = isPaid
      ? { state: 'paid', amount }
      : { state: 'refused', amount, reason: 'Insufficient funds' }
    this.payments.set(reference, payment)
    if (isPaid) this.taken.set(reference, (this.taken.get(reference) ?? 0) + 1)
    return payment
  }

  private async page(
    fields: Map<string, string>,
    notify: (notice: PaymentNotice) => Promise<unknown>,
  ): Promise<Response> {
    const given = Object.fromEntries(fields)
    if (given.signature !== (await signForm(given, this.key))) {
      return new Response('Nothing is to be paid.', { status: 400 })
    }
    const { reference = '', amount = '0', back = '/', answer, keepCard } = given
    if (!answer) return pageOf(fields)
    const isPaid = answer !== 'cancel'
    if (isPaid) {
      const payment = { reference, amount: Number(amount) }
      this.take(payment, true)
      await notify({ ...payment, ...(keepCard === 'yes' ? { token: answer } : { bank: 'Practice Bank' }) })
    }
    const location = back.replace('OUTCOME', isPaid ? 'success' : 'cancelled')
    return new Response(null, { status: 303, headers: { location } })
  }
}

/** The token of a card that has no money on it. */
const DECLINED = 'practice-declined'

/** Tells the backend of a payment, as a gateway does. */
export async function sendNotice(backendUrl: string, notice: PaymentNotice, key: string): Promise<Response> {
  const body = JSON.stringify(notice)
  return fetch(`${backendUrl}/functions/v1/payment-notice`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', [SIGNATURE]: await signatureOf(key, body) },
    body,
  })
}

const escaped = (text: string) => text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)

function pageOf(fields: Map<string, string>): Response {
  const hidden = [...fields].map(
    ([name, value]) => `<input type="hidden" name="${escaped(name)}" value="${escaped(value)}">`,
  )
  const keepsCard = fields.get('keepCard') === 'yes'
  const html = `<!doctype html>
<html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Practice payment</title>
<style>
  body { font: 16px/1.5 system-ui, sans-serif; max-width: 26rem; margin: 10vh auto; padding: 0 1rem; color: #111827 }
  dt { color: #4b5563; font-size: 12px } dd { margin: 0 0 12px; overflow-wrap: anywhere }
  button { font: inherit; min-height: 44px; padding: 0 1rem; margin: 0 8px 8px 0; border: 1px solid #9ca3af; border-radius: 8px; background: #fff }
  button[value=practice] { background: #1d4ed8; border-color: #1d4ed8; color: #fff }
</style>
<h1>Practice payment</h1>
<p>No money is taken here. This page stands for that of the payment company.</p>
<dl><dt>For</dt><dd>${escaped(fields.get('description') ?? '')}</dd><dt>Amount</dt><dd>R ${escaped(fields.get('amount') ?? '')}</dd>
<dt>Reference</dt><dd>${escaped(fields.get('reference') ?? '')}</dd></dl>
<form method="post">${hidden.join('')}
  <button name="answer" value="practice">Confirm payment</button>
  ${keepsCard ? `<button name="answer" value="${DECLINED}">Confirm, but decline the card from now on</button>` : ''}
  <button name="answer" value="cancel">Cancel</button>
</form></html>`
  return new Response(html, { headers: { 'content-type': 'text/html; charset=utf-8' } })
}
