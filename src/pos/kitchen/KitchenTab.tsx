/*
 * Lists the cart's lines with their quantities and shows beside each how far the kitchen has been
 * told of it. It keeps no state of its own: both components work from the `cart` prop, so a badge
 * follows the line's `sentQuantity` at the next render.
 */
import type { CartLine } from '@/sale/cart/cartLine'
import { quantityText } from '@/sale/cart/typedQuantity'
import { Badge } from '@/ui/figures/Badge'

/** What the kitchen knows of the order. */
export function KitchenTab({ cart }: { cart: CartLine[] }) {
  if (cart.length === 0) {
    return (
      <p className="grid min-h-0 flex-1 place-content-center text-muted-foreground">No items to display</p>
    )
  }
  return (
    <ul className="min-h-0 flex-1 overflow-y-auto overscroll-contain tight:overflow-visible">
      {cart.map((line) => (
        <li
          key={line.key}
          className="flex min-h-12 items-center gap-3 border-hairline border-b py-1 pl-1 last:border-b-0"
        >
          <span className="min-w-0 flex-1 leading-5">
            <span className="break-words font-medium">{line.name}</span>
            <span className="block text-muted-foreground text-sm tabular-nums">
              Qty: {quantityText(line.quantity, line.typedUnit)}
            </span>
          </span>
          <SentState line={line} />
        </li>
      ))}
    </ul>
  )
}

function SentState({ line: { quantity, sentQuantity = 0, typedUnit } }: { line: CartLine }) {
  // A missing `sentQuantity` counts as 0. A line of 3 with 1 sent falls through to the partial
  // text below; one cut from 3 to 2 after all 3 were sent still shows as sent.
  if (sentQuantity >= quantity) {
    return (
      <Badge variant="success" className="text-sm">
        ✓ Sent
      </Badge>
    )
  }
  return (
    <Badge variant="secondary" className="text-sm">
      {sentQuantity > 0 ? `${quantityText(sentQuantity, typedUnit)} sent, rest pending` : 'Pending'}
    </Badge>
  )
}
