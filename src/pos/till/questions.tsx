/*
 * Asks the cashier before a sale, the till's local data or unsent sales are given up. Each
 * question reads the till for its wording and hands the chosen answer to an operation outside, or
 * closes its dialog with true. The cart is read by those that say how much is at stake, and the
 * two resets need no figure from it.
 */
import { useState } from 'react'
import { isRefundLine } from '@/sale/cart/cartLine'
import { itemsText } from '@/sale/cart/itemsText'
import { keptUnder } from '@/sale/openOrder'
import { money } from '@/shared/officeText'
import { Input } from '@/ui/fields/Input'
import { refreshTill, saveAndExitOffline } from './gates/exits'
import { Question } from './Question'
import { discardSale, suspendForLater } from './selling/saleOperations'
import { useTill, useTillCart, useTillDialog, useTillState } from './useTill'

export function ClearSaleQuestion() {
  const till = useTill()
  const { open } = useTillDialog('clearSale')
  const { cart, totals } = useTillCart(open)
  // Changes the explanation alone. Without a place the sale counts as a new one, and the last text
  // is shown.
  const place = useTillState(({ sale }) => keptUnder(sale.openOrder))
  // One refund line is enough, also among ordinary ones: two sold items and one returned still
  // disable Discard. The text for this case comes before the one for a stored order.
  const isOwed = cart.some(isRefundLine)
  return (
    <Question
      name="clearSale"
      title="Clear this sale?"
      answers={[
        { label: 'Discard', isDestructive: true, disabled: isOwed, onChoose: () => discardSale(till) },
        { label: 'Suspend for Later', onChoose: () => suspendForLater(till) },
      ]}
    >
      <p>
        You have {itemsText(cart.length)} in the cart ({money(totals.total)}).
      </p>
      {isOwed ? (
        <p>
          <strong>Suspend</strong> moves it to Held Orders. The customer still has to get the money for what
          came back.
        </p>
      ) : place ? (
        <p>
          The order stays open under {place}. <strong>Suspend</strong> saves what you changed,{' '}
          <strong>Discard</strong> forgets it.
        </p>
      ) : (
        <p>
          <strong>Suspend</strong> moves it to Held Orders so you can recover it later.{' '}
          <strong>Discard</strong> permanently removes it.
        </p>
      )}
    </Question>
  )
}

/**
 * Offers no way to refresh without holding: the one answer passes the till to refreshTill, which
 * gets neither the cart nor the place read here. Those two serve the wording alone.
 */
export function RefreshQuestion() {
  const till = useTill()
  const { open } = useTillDialog('refresh')
  const { cart, totals } = useTillCart(open)
  const place = useTillState(({ sale }) => keptUnder(sale.openOrder))
  return (
    <Question
      name="refresh"
      title="Refresh the till?"
      answers={[{ label: 'Hold and Refresh', onChoose: () => refreshTill(till) }]}
    >
      <p>
        You have {itemsText(cart.length)} in the cart ({money(totals.total)}). The till starts anew, and the
        sale {place ? `is saved under ${place}` : 'moves to Held Orders'}.
      </p>
    </Question>
  )
}

/**
 * Saving and leaving are both left to saveAndExitOffline. Here only the number of cart lines is
 * read, not their total.
 */
export function OfflineExitQuestion() {
  const till = useTill()
  const { open } = useTillDialog('offlineExit')
  const { cart } = useTillCart(open)
  return (
    <Question
      name="offlineExit"
      title="⚠ You Are Offline!"
      cancel="Stay on POS"
      answers={[
        { label: 'Save & Exit Anyway', isDestructive: true, onChoose: () => saveAndExitOffline(till) },
      ]}
    >
      <p>You have {itemsText(cart.length)} in your cart.</p>
      <p>
        Leaving now will auto-save your cart locally. It will be restored when you log back in. However, if
        you clear your browser data, the cart will be lost.
      </p>
      <p>We recommend staying on the POS screen until connectivity is restored.</p>
    </Question>
  )
}

/**
 * Has to stay in capitals, because the typed text is trimmed and put in capitals before it is
 * compared. So " reset " becomes "RESET" and enables the button, while "RESE" leaves it disabled.
 */
const CONFIRMATION = 'RESET'

export function OfflineResetQuestion() {
  const till = useTill()
  const { open } = useTillDialog('offlineHardReset')
  // Emptied while drawing, as soon as the dialog is closed. Otherwise a word typed earlier would
  // still enable Force Reset when the dialog is opened again. The check that something is typed
  // ends the redraw: with an empty text no state is set.
  const [typed, setTyped] = useState('')
  if (!open && typed) setTyped('')
  return (
    <Question
      name="offlineHardReset"
      title="Hard Reset Terminal (Offline)"
      answers={[
        {
          label: 'Force Reset',
          isDestructive: true,
          disabled: typed.trim().toUpperCase() !== CONFIRMATION,
          // Gives true as the dialog's answer and does nothing else. No data is cleared in this
          // component.
          onChoose: () => till.close('offlineHardReset', true),
        },
      ]}
    >
      <p>
        You are offline and no manager PIN can be verified. This reset only clears local data (cart, settings)
        and reloads the till — it does not affect any saved sales, nor those that wait to be sent. Type{' '}
        <strong>{CONFIRMATION}</strong> below to confirm.
      </p>
      <Input
        aria-label="Confirmation"
        placeholder="Type RESET to confirm"
        autoComplete="off"
        value={typed}
        onChange={(event) => setTyped(event.target.value)}
      />
    </Question>
  )
}

export function DamagedStoreQuestion() {
  const till = useTill()
  return (
    <Question
      name="damagedStore"
      title="Sales on this terminal can't be read"
      answers={[
        {
          label: 'Delete them and reset',
          isDestructive: true,
          // As with the offline reset, the deletion isn't done here: true is just the answer with
          // which the dialog closes.
          onChoose: () => till.close('damagedStore', true),
        },
      ]}
    >
      <p>
        Sales may still wait on this terminal to be sent, but its local database can't be read. A reset now
        deletes them for good.
      </p>
      <p>Restart the terminal first: that often brings the database back. Support can help as well.</p>
    </Question>
  )
}
