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

/** Keeps the customer's displays up to date, as long as there are any. */
export function showCustomer(till: Till): () => void {
  const terminalId = till.read().place.session?.terminal_id
  if (!terminalId) return () => {}
  const page = newId()
  const relay = openRelay()
  const moment: Moment = { thanks: null, isWelcoming: till.read().staff.welcomeCounter > 0 }
  let { sold, staff } = pulseOf(till)
  let displayHeardAt = Number.NEGATIVE_INFINITY
  let changedAt = Date.now()
  let number = 0
  let shown = ''
  let settling: ReturnType<typeof setTimeout> | undefined
  let thanking: ReturnType<typeof setTimeout> | undefined

  function followMoment(): void {
    const now = pulseOf(till)
    // Who signs in for the next customer doesn't cut short what this one reads.
    if (now.staff !== staff && !moment.thanks) moment.isWelcoming = true
    if (now.sold !== sold) {
      Object.assign(moment, { thanks: now.sold, isWelcoming: false })
      clearTimeout(thanking)
      thanking = setTimeout(() => {
        moment.thanks = null
        changed()
      }, THANKS_MS)
    }
    ;({ sold, staff } = now)
  }
  function changed(): void {
    followMoment()
    const isWatched = Date.now() - displayHeardAt < CUSTOMER_DISPLAY_PRESENCE_WINDOW_MS
    if (isWatched) settling ??= setTimeout(send, CUSTOMER_DISPLAY_SNAPSHOT_COALESCE_MS)
  }
  function send(isAnswer = false): void {
    clearTimeout(settling)
    settling = undefined
    const snapshot = snapshotOf(till, moment)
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
    send(true)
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
  // One on this device may have waited for the page to come back.
  answer()
  return () => {
    for (const end of ends) end()
    clearTimeout(settling)
    clearTimeout(thanking)
    relay?.close()
  }
}

type Moment = Pick<CustomerDisplaySnapshot, 'thanks' | 'isWelcoming'>

/** Each sale and each sign-in changes these. */
function pulseOf(till: Till) {
  const { screen, staff } = till.read()
  return { sold: screen.sold, staff: staff.welcomeCounter }
}

function snapshotOf(till: Till, moment: Moment): CustomerDisplaySnapshot {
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
    ...moment,
  }
}
