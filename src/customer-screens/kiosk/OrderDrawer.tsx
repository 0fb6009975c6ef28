/*
 * Shows the cart in a sheet where a line can be made one more, one less or taken out, above the
 * totals and the way to payment. It keeps no state of its own: the buttons call the cart's
 * methods, and the changed cart comes back through the props. Those methods find a line by its
 * index, so the lines have to be drawn in the cart's own order; sorted or filtered before the
 * `map`, a button would change another line than the one it stands in.
 */
import { Minus, Plus } from 'lucide-react'
import { lineAmount } from '@/sale/cart/totals'
import type { Cart } from '@/sale/cart/useCart'
import { formatMoney } from '@/shared/money'
import { Button } from '@/ui/Button'
import { Dialog, DialogBody, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { SheetContent } from '@/ui/layers/Sheet'
import { wishesOf } from './kioskOrder'
import { OrderTotals } from './OrderTotals'

interface OrderDrawerProps {
  /**
   * Its `updateQuantity` gets the wanted quantity and not a difference. At 1 the minus button asks
   * for 0, as no lower bound is kept here.
   */
  cart: Cart
  /**
   * `open` is fixed to true, so the sheet cannot close itself: it goes when the parent, told by
   * this, stops drawing it.
   */
  onClose: () => void
  /**
   * Out of reach while the cart is empty, because its button is disabled then.
   */
  onContinue: () => void
}

export function OrderDrawer({ cart, onClose, onContinue }: OrderDrawerProps) {
  // Shared by the plus and minus buttons. `as const` keeps the literal types; without it `variant`
  // and `size` would widen to plain strings.
  const step = { variant: 'outline', size: 'icon', instantTouch: false } as const
  return (
    <Dialog open onOpenChange={onClose}>
      <SheetContent aria-describedby={undefined} className="sm:max-w-lg">
        <DialogHeader>
          <DialogTitle className="text-2xl leading-8">Your Order</DialogTitle>
        </DialogHeader>
        <DialogBody>
          {cart.cart.length === 0 && (
            <p className="py-16 text-center text-lg text-muted-foreground">Cart is empty</p>
          )}
          <ul>
            {cart.cart.map((line, index) => (
              <li key={line.key} className="grid gap-2 border-hairline border-b py-3 last:border-b-0">
                <div className="flex items-start justify-between gap-4 text-lg leading-6">
                  <span className="min-w-0 break-words font-semibold">{line.name}</span>
                  <span className="shrink-0 font-semibold tabular-nums">{formatMoney(lineAmount(line))}</span>
                </div>
                <p className="break-words text-muted-foreground empty:hidden">{wishesOf(line)}</p>
                <div className="flex items-center gap-1">
                  <Button
                    {...step}
                    aria-label={`One less: ${line.name}`}
                    onClick={() => cart.updateQuantity(index, line.quantity - 1)}
                  >
                    <Minus />
                  </Button>
                  <output className="w-12 text-center font-semibold text-xl tabular-nums">
                    {line.quantity}
                  </output>
                  <Button
                    {...step}
                    aria-label={`One more: ${line.name}`}
                    onClick={() => cart.updateQuantity(index, line.quantity + 1)}
                  >
                    <Plus />
                  </Button>
                  <Button
                    variant="ghost"
                    instantTouch={false}
                    className="ml-auto"
                    aria-label={`Remove ${line.name}`}
                    onClick={() => cart.removeFromCart(index)}
                  >
                    Remove
                  </Button>
                </div>
              </li>
            ))}
          </ul>
        </DialogBody>
        <div className="grid gap-4 border-t p-4 sm:px-6">
          <OrderTotals totals={cart.totals} />
          <Button className="h-18 text-xl" disabled={cart.cart.length === 0} onClick={onContinue}>
            Continue to Payment →
          </Button>
        </div>
      </SheetContent>
    </Dialog>
  )
}
