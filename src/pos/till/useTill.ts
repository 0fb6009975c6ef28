import { createContext, useContext, useState, useSyncExternalStore } from 'react'
import { useCartIn } from '@/sale/cart/useCart'
import type { DialogName, Till, TillDialogs, TillState } from './till'

export const TillContext = createContext<Till | null>(null)

/** The till itself, for callbacks. Reading it draws nothing anew. */
export function useTill(): Till {
  const till = useContext(TillContext)
  if (!till) throw new Error('This belongs on the till.')
  return till
}

/** One field of the till's state; the component is drawn again when that field changes, and only then. */
export function useTillState<Value>(select: (state: TillState) => Value): Value {
  const till = useTill()
  return useSyncExternalStore(till.subscribe, () => select(till.read()))
}

/** Nobody has signed in at this terminal since the till was opened. */
export const isAtLauncher = ({ place: { session }, staff }: TillState): boolean =>
  !staff.staffSessionStarted && Boolean(session?.branch_id && session.customer_id)

/** Dialogs that are closed need not be drawn with every line that is rung up. */
export function useTillCart(isShown = true) {
  const vatRate = useTillState(({ place }) => place.vatRate)
  return useCartIn(useTill().cart, vatRate, isShown)
}

/**
 * Whether a customer's goods are on the screen, or nobody has signed in for the next one. What closes the till by
 * itself waits for the moment between. Only where something does is the caller drawn anew by it.
 */
export function useIsOccupied(isAsked: boolean): boolean {
  const { cart } = useTill()
  const isSelling = useSyncExternalStore(cart.subscribe, () => isAsked && cart.readCart().lines.length > 0)
  const isCovered = useTillState(({ staff }) => isAsked && staff.launcherOverlayOpen)
  return isSelling || isCovered
}

/** For the element that draws a dialog. */
export function useTillDialog<Name extends DialogName>(name: Name) {
  const till = useTill()
  const opened = useTillState(({ dialogs }) => dialogs[name])
  // A dialog that fades out still shows what it was opened with.
  const [shown, show] = useState(opened)
  if (opened && opened !== shown) show(opened)
  return {
    open: opened !== undefined,
    input: (opened ?? shown)?.input as TillDialogs[Name]['input'] | undefined,
    answer: (answer: TillDialogs[Name]['answer']) => till.close(name, answer),
    onOpenChange: (open: boolean) => {
      if (!open) till.close(name)
    },
  }
}
