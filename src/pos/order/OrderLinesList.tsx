import { ShoppingCart } from 'lucide-react'
import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import { ManagerOverrideDialog } from '@/device/staff/ManagerOverrideDialog'
import type { Approver } from '@/device/staff/managerOverride'
import type { CartLine } from '@/sale/cart/cartLine'
import { notify } from '@/ui/layers/toast'
import { newestLine } from './newestLine'
import { OrderLine } from './OrderLine'

/** When a line goes, the next one comes to lie under the finger, which may be on its way down again. */
const SETTLING_MS = 350

export interface OrderLinesListProps {
  cart: CartLine[]
  onUpdateQuantity: (index: number, quantity: number) => void
  onRemove: (index: number) => void
  /** Asks for the quantity of what was weighed. The same function each time: else every line is drawn with the order. */
  onRetypeQuantity: (line: CartLine) => void
  /** Lets a line of a paid online order be changed. */
  onUnlock?: (index: number, manager: Approver) => void
}

export function OrderLinesList(props: OrderLinesListProps) {
  const { cart, onUpdateQuantity, onRemove, onRetypeQuantity, onUnlock } = props
  const list = useRef<HTMLUListElement>(null)
  useFollowNewest(list, cart)

  const goneAt = useRef(Number.NEGATIVE_INFINITY)
  const change = useCallback(
    (index: number, quantity: number) => {
      if (performance.now() - goneAt.current < SETTLING_MS) return
      if (quantity <= 0) goneAt.current = performance.now()
      if (quantity === 0) onRemove(index)
      else onUpdateQuantity(index, quantity)
    },
    [onUpdateQuantity, onRemove],
  )
  const remove = useCallback((index: number) => change(index, 0), [change])

  const [unlockedKey, setUnlockedKey] = useState<string | null>(null)
  const askUnlock = useCallback((index: number) => setUnlockedKey(cart[index]?.key ?? null), [cart])

  if (cart.length === 0) {
    return (
      <div className="grid min-h-0 flex-1 place-content-center justify-items-center gap-2 text-muted-foreground">
        <ShoppingCart aria-hidden className="size-10" />
        No items in order
      </div>
    )
  }
  return (
    <>
      <ul
        ref={list}
        data-rollover
        // Positioned, or what its lines hold for screen readers alone would count towards the height of the page.
        className="tillora-order-lines relative -mr-1 min-h-0 overflow-y-auto overscroll-contain pr-1 tight:mr-0 tight:overflow-visible tight:pr-0"
      >
        {cart.map((line, index) => (
          <OrderLine
            key={line.key}
            line={line}
            index={index}
            onUpdateQuantity={change}
            onRemove={remove}
            onRetype={onRetypeQuantity}
            onAskUnlock={line.sourceLock && onUnlock ? askUnlock : undefined}
          />
        ))}
      </ul>
      <ManagerOverrideDialog
        open={unlockedKey !== null}
        onOpenChange={(open) => !open && setUnlockedKey(null)}
        permission="edit_online_order"
        title="Unlock online order line"
        description="Editing an online (paid) order line requires manager authorization."
        onAuthorized={(manager) => {
          const index = cart.findIndex(({ key }) => key === unlockedKey)
          if (index < 0) return
          onUnlock?.(index, manager)
          notify.success('Line unlocked for edit')
        }}
      />
    </>
  )
}

/**
 * Keeps what was rung up last in view, also when it joined a line further up. It jumps there: on a slow till the frames
 * of a moving list would hold up the next tap.
 */
function useFollowNewest(list: React.RefObject<HTMLUListElement | null>, cart: CartLine[]) {
  const seen = useRef<CartLine[]>([])
  useLayoutEffect(() => {
    const newest = newestLine(seen.current, cart)
    seen.current = cart
    list.current?.children[newest]?.scrollIntoView({ block: 'nearest' })
  }, [list, cart])
}
