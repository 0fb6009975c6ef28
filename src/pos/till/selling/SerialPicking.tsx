/*
 * Watches the cart for tracked lines without picks, opens the serial picker for them, and writes
 * the picks back into the cart.
 */
import { useCallback } from 'react'
import { PosSerialPicker } from '../../lines/PosSerialPicker'
import {
  applyPicks,
  serialLines,
  unpickedLines,
  useSerialPrompt,
  useTrackingModes,
} from '../../lines/trackedLines'
import { useTill, useTillCart, useTillDialog, useTillState } from '../useTill'

/** Asks for the serial numbers of tracked goods as they come into the sale, and again before they are paid. */
export function SerialPicking() {
  const till = useTill()
  const { cart } = useTillCart()
  const modes = useTrackingModes(cart)
  const { open, input, onOpenChange } = useTillDialog('serialPicker')
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  // An open picker, payment or patron lookup counts as busy, which is passed along so that the
  // prompt can hold back.
  const isBusy = useTillState(({ dialogs }) =>
    Boolean(dialogs.serialPicker || dialogs.payment || dialogs.patronLookup),
  )
  const prompt = useCallback(() => void till.ask('serialPicker', { purpose: 'add' }), [till])
  useSerialPrompt(unpickedLines(cart, modes), isBusy, prompt)
  return (
    <PosSerialPicker
      open={open}
      onOpenChange={onOpenChange}
      branchId={branchId}
      lines={serialLines(cart, modes).map((line) => ({ ...line, trackingMode: 'serial' }))}
      onConfirm={(picks) => {
        // The picks go into the cart before payment is asked for, so payment opens on lines that
        // have them. A picker opened with purpose 'add' ends here.
        till.cart.setCart((lines) => applyPicks(lines, picks, modes))
        if (input?.purpose === 'pay') void till.ask('payment')
      }}
    />
  )
}
