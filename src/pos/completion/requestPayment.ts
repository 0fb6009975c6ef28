import { showProblem } from '@/auth/problem'
import { readTerminalSettings } from '@/device/settings/terminalSettings'
import type { CartLine } from '@/sale/cart/cartLine'
import { notify } from '@/ui/layers/toast'
import { serialLines, type TrackingModes, unpickedLines } from '../lines/trackedLines'
import { refreshOrder } from '../open-orders/refreshOrder'
import type { Till } from '../till/till'
import { hasTillPermission } from '../till/tillRights'
import { dropChangedSplit } from './billPayment'

const modesOnLines = (lines: readonly CartLine[]): TrackingModes =>
  Object.fromEntries(
    lines.flatMap((line) => (line.trackingMode ? [[line.productId, line.trackingMode]] : [])),
  )

/**
 * The order panel's "Cash" and "Card". Leads to the payment, or to what the sale still lacks. Modes are those of
 * `useTrackingModes`, which also knows the goods of loaded documents.
 */
export function requestPayment(till: Till, modes?: TrackingModes): void {
  const { lines } = till.cart.readCart()
  const { selectedPatron } = till.read().sale
  const allModes = { ...modes, ...modesOnLines(lines) }
  if (lines.length === 0) {
    notify.error('Cart is empty')
  } else if (!hasTillPermission(till, 'process_payment')) {
    notify.error('You do not have permission to process payments')
  } else if (readTerminalSettings().requireClient && !selectedPatron) {
    askForClient(
      till,
      'Client required',
      'This terminal is set to require a client / debtor on every sale. Attach a client before taking payment.',
    )
  } else if (serialLines(lines, allModes).length > 0 && !selectedPatron) {
    // Also once the units are picked: a dealer has to know who owns each of them.
    askForClient(
      till,
      'Client required for tracked items',
      'Serial-tracked products cannot be sold without a client on the sale.',
    )
  } else if (unpickedLines(lines, allModes).length > 0) {
    void till.ask('serialPicker', { purpose: 'pay' })
  } else {
    openPayment(till)
  }
}

function askForClient(till: Till, message: string, description: string): void {
  showProblem(message, { description })
  void till.ask('patronLookup')
}

/** The sale gets its id here, so that it is written down with the cart before any money moves. */
export function openPayment(till: Till): void {
  dropChangedSplit(till)
  refreshOrder(till)
  till.cart.startPayment()
  void till.ask('payment')
}
