import { newId } from '@/shared/ids'
import { roundCents } from '@/shared/money'
import { onTillLine, onTillMessage, showOnDisplays } from '@/terminal/session/tillLine'
import type { Till } from '../till/till'
import {
  CUSTOMER_DISPLAY_EVENT,
  CUSTOMER_DISPLAY_PRESENCE_WINDOW_MS,
  type CustomerDisplayMessage,
  type CustomerDisplayPresence,
  type CustomerDisplaySnapshot,
  openRelay,
} from './messages'

/** By then the till has drawn the line itself. A quick scanner causes no more messages than this. */
const CUSTOMER_DISPLAY_SNAPSHOT_COALESCE_MS = 80
const THANKS_MS = 6500
/** Nobody has come meanwhile: the shop's own pictures say more. */
const WELCOME_MS = 60_000

type Greeting = Pick<CustomerDisplaySnapshot, 'thanks' | 'isWelcoming'>
const NO_GREETING: Greeting = { thanks: null, isWelcoming: false }

/** Keeps the customer's displays up to date, as long as there are any. */
export function showCustomer(till: Till): () => void {
  const terminalId = till.read().place.session?.terminal_id
  if (!terminalId) return () => {}
  const page = newId()
  const relay = openRelay()
  let greeting = NO_GREETING
  let signIns = 0
  let { sold } = till.read().screen
  let displayHeardAt = Number.NEGATIVE_INFINITY
  let changedAt = Date.now()
  let number = 0
  let shown = ''
  let settling: ReturnType<typeof setTimeout> | undefined
  let answering: ReturnType<typeof setTimeout> | undefined
  let greeted: ReturnType<typeof setTimeout> | undefined

  function greet(next: Greeting, ms: number): void {
    greeting = next
    clearTimeout(greeted)
    greeted = setTimeout(() => {
      greeting = NO_GREETING
      changed()
    }, ms)
  }
  function changed(): void {
    const { screen, staff } = till.read()
    if (screen.sold !== sold) greet({ thanks: screen.sold, isWelcoming: false }, THANKS_MS)
    // Who signs in for the next customer doesn't cut short what this one reads.
    else if (staff.welcomeCounter !== signIns && !greeting.thanks)
      greet({ thanks: null, isWelcoming: true }, WELCOME_MS)
    sold = screen.sold
    signIns = staff.welcomeCounter
    const isWatched = Date.now() - displayHeardAt < CUSTOMER_DISPLAY_PRESENCE_WINDOW_MS
    if (isWatched) settling ??= setTimeout(send, CUSTOMER_DISPLAY_SNAPSHOT_COALESCE_MS)
  }
  function send(isAnswer = false): void {
    clearTimeout(settling)
    settling = undefined
    const snapshot = { ...snapshotOf(till), ...greeting }
    const text = JSON.stringify(snapshot)
    if (text !== shown) changedAt = Date.now()
    else if (!isAnswer) return
    shown = text
    const message: CustomerDisplayMessage = {
      ...snapshot,
      type: 'snapshot',
      terminalId: terminalId!,
      page,
      changedAt,
      number: ++number,
    }
    relay?.postMessage(message)
    showOnDisplays(CUSTOMER_DISPLAY_EVENT, message)
  }
  function answer(): void {
    displayHeardAt = Date.now()
    // One for all who ask meanwhile: whoever holds a display could else keep the till busy with his questions.
    answering ??= setTimeout(() => {
      answering = undefined
      send(true)
    }, CUSTOMER_DISPLAY_SNAPSHOT_COALESCE_MS)
  }

  relay?.addEventListener('message', ({ data }: MessageEvent<CustomerDisplayPresence>) => {
    if (data.type === 'presence' && data.terminalId === terminalId) answer()
  })
  const ends = [
    till.subscribe(changed),
    till.cart.subscribe(changed),
    onTillMessage('present', answer),
    // A display whose own line held says nothing of itself, and has heard nothing of what happened meanwhile.
    onTillLine(answer),
  ]
  changed()
  // One on this device may have waited for the page to come back.
  answer()
  return () => {
    for (const end of ends) end()
    clearTimeout(settling)
    clearTimeout(answering)
    clearTimeout(greeted)
    relay?.close()
  }
}

function snapshotOf(till: Till): Omit<CustomerDisplaySnapshot, keyof Greeting> {
  const { place, dialogs, screen } = till.read()
  const { total, discountAmount, loyaltyDiscount } = till.readTotals()
  return {
    businessName: place.businessName,
    logoUrl: place.logoUrl,
    cart: till.cart.readCart().lines.map(({ key, name, variantName, quantity, typedUnit, price }) => ({
      key,
      name,
      variantName,
      quantity,
      typedUnit,
      price,
    })),
    discountAmount: roundCents(discountAmount + loyaltyDiscount),
    total,
    tender: dialogs.payment ? screen.tender : null,
  }
}
