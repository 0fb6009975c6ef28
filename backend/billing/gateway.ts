import type { BackendContext } from '../context'
import { SIGNATURE, signatureOf } from '../functions/delivery/signature'
import { Refusal } from '../functions/runtime/define'

/*
 * Whoever takes money for us, by card, by bank transfer or by debit order. A small service in front of him speaks this
 * language; a local start has one that takes no money (`functions/practice-gateway`).
 *
 * He takes one payment for a reference, however often he is asked. Every message is signed with the key that both sides know.
 */

type Setting = BackendContext['setting']

export interface Charge {
  reference: string
  amount: number
  means: 'card' | 'debit order'
  tenantId: string
  /** Of a card that was entered on the payment page. */
  token: string | null
}

export interface Outcome {
  /** `none`: no such payment is known. */
  state: 'paid' | 'refused' | 'none'
  amount?: number
  reason?: string
}

/** What the service posts to `payment-notice` once somebody has paid on its page. */
export interface PaymentNotice {
  reference: string
  amount: number
  token?: string
  bank?: string
}

/** Longer than a bank takes; the job goes on with others meanwhile. */
const TIME_LIMIT_MS = 30_000

export interface Gateway {
  charge(charge: Charge): Promise<Outcome>
  /** What became of a payment, where an answer was lost. */
  find(reference: string): Promise<Outcome>
}

/** Null where none is connected. Without an answer its calls throw, and nobody knows whether money has moved. */
export function gatewayOf(setting: Setting, timeLimitMs = TIME_LIMIT_MS): Gateway | null {
  const address = setting('PAYMENT_GATEWAY_URL')
  const key = setting('PAYMENT_GATEWAY_KEY')
  if (!address || !key) return null
  const ask = async (action: string, message: object): Promise<Outcome> => {
    const body = JSON.stringify(message)
    const answer = await fetch(`${address}/${action}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', [SIGNATURE]: await signatureOf(key, body) },
      body,
      redirect: 'manual',
      signal: AbortSignal.timeout(timeLimitMs),
    })
    if (!answer.ok) throw new Error(`The payment gateway answered with status ${answer.status}.`)
    return (await answer.json()) as Outcome
  }
  return { charge: (charge) => ask('charge', charge), find: (reference) => ask('find', { reference }) }
}

interface PagePayment {
  reference: string
  amount: number
  description: string
  /** The page that the payer comes back to; `OUTCOME` in it becomes "success" or "cancelled". */
  back: string
  /** Whether the card pays what falls due from then on. */
  keepsCard: boolean
}

/** The form by which a browser goes to the payment page. Its signature keeps whoever reads it from paying less. */
export async function paymentPage(
  { setting, request }: { setting: Setting; request: Request },
  { keepsCard, amount, ...payment }: PagePayment,
): Promise<{ payment_url: string; payment_data: Record<string, string> }> {
  const isPractice = setting('CARD_CHECKOUT') === 'practice'
  // The browser may know this server by another name than the server itself.
  const address = isPractice
    ? new URL('/functions/v1/practice-gateway', request.url).href
    : setting('PAYMENT_GATEWAY_URL')
  const key = setting('PAYMENT_GATEWAY_KEY')
  if (!address || !key) {
    throw new Refusal('Paying online is not set up on this server. Contact support to pay another way.')
  }
  const fields = { ...payment, amount: amount.toFixed(2), keepCard: keepsCard ? 'yes' : 'no' }
  return {
    payment_url: `${address}/pay`,
    payment_data: { ...fields, signature: await signForm(fields, key) },
  }
}

export const signForm = (fields: Record<string, string>, key: string): Promise<string> =>
  signatureOf(
    key,
    Object.keys(fields)
      .filter((name) => name !== 'signature' && name !== 'answer')
      .sort()
      .map((name) => `${name}=${fields[name]}`)
      .join('\n'),
  )
