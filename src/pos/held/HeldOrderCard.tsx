import { Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { normaliseCartLines } from '@/sale/cart/cartLine'
import { itemsText } from '@/sale/cart/itemsText'
import { goodsAmount } from '@/sale/cart/totals'
import { perUnit, quantityText } from '@/sale/cart/typedQuantity'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import type { HeldOrder } from './heldOrders'
import type { CardActions } from './OrderList'

const LINES_SHOWN = 3

interface HeldOrderCardProps extends CardActions {
  order: HeldOrder
  recallLabel: string
  /** Below the name, such as how long it has waited. */
  note: ReactNode
  className?: string
  /** By what the cashier finds it. */
  children: ReactNode
}

export function HeldOrderCard({
  order,
  recallLabel,
  note,
  className,
  children,
  ...props
}: HeldOrderCardProps) {
  const lines = normaliseCartLines(order.cart_data)
  const count = lines.reduce((sum, { quantity }) => sum + quantity, 0)
  const further = lines.length - LINES_SHOWN
  return (
    <article className={cn('grid grid-cols-1 gap-3 rounded-lg border p-4', className)}>
      <div className="flex items-start justify-between gap-3">
        <div className="min-w-0">
          <h3 className="break-words font-semibold text-lg leading-6">{children}</h3>
          <p className="text-muted-foreground text-sm">{note}</p>
        </div>
        <p className="shrink-0 text-right">
          <span className="block font-bold text-xl tabular-nums leading-6">{money(goodsAmount(lines))}</span>
          <span className="text-muted-foreground text-sm tabular-nums">{itemsText(count)}</span>
        </p>
      </div>
      {/* As high with one line as with many: the buttons of a row stand side by side. */}
      <ul className="min-h-20 text-sm leading-5">
        {lines.slice(0, LINES_SHOWN).map((line) => (
          <li key={line.key} className="truncate">
            {quantityText(line.quantity, line.typedUnit)}
            {perUnit(line.typedUnit) ? '' : '×'} {line.name}
          </li>
        ))}
        {further > 0 && <li className="text-muted-foreground">+{further} more...</li>}
      </ul>
      <div className="flex gap-2">
        <Button
          variant="outline"
          className="flex-1"
          disabled={props.busyId !== null}
          instantTouch={false}
          onClick={() => props.onRecall(order)}
        >
          {recallLabel}
        </Button>
        <Button
          variant="outline"
          size="icon"
          aria-label="Remove"
          disabled={props.busyId !== null}
          instantTouch={false}
          onClick={() => props.onRemove(order)}
        >
          <Trash2 />
        </Button>
      </div>
    </article>
  )
}
