/*
 * Lists the lines of an order with quantity, name, amount and the guest's wishes, all worked out
 * from the lines on each draw and with nothing to press.
 */
import type { CartLine } from '@/sale/cart/cartLine'
import { lineAmount } from '@/sale/cart/totals'
import { formatMoney } from '@/shared/money'
import { cn } from '@/ui/cn'
import { wishesOf } from './kioskOrder'

/** What a guest has ordered, to read and not to change. */
export function OrderLines({ lines, className }: { lines: readonly CartLine[]; className?: string }) {
  // `min-h-0` and `flex-1` let the list shrink and scroll by itself, which needs a flex column
  // around it.
  return (
    <ul className={cn('min-h-0 flex-1 overflow-y-auto overscroll-contain text-lg', className)}>
      {lines.map((line) => (
        <li key={line.key} className="border-hairline border-b py-2 last:border-b-0">
          <span className="flex justify-between gap-4">
            <span className="min-w-0 break-words">
              {line.quantity}× {line.name}
            </span>
            <span className="shrink-0 tabular-nums">{formatMoney(lineAmount(line))}</span>
          </span>
          <span className="block break-words text-base text-muted-foreground">{wishesOf(line)}</span>
        </li>
      ))}
    </ul>
  )
}
