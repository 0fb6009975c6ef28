/*
 * Draws one product's row in a matrix of products and stores, with a tick for each store in view.
 * The row is placed by its pixel offset, and an empty cell stands in for the stores before the
 * first one shown, so only a part of the matrix has to be drawn. Each click, on a single tick or
 * on the buttons for all, calls onTick with lists of products and stores.
 */
import { CheckCheck, X } from 'lucide-react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import type { OnTick } from './StoreMatrix'
import { type DistributedProduct, isSold, isTicked, type Store, type Ticks } from './stockDistribution'
import { Tick } from './Tick'

interface MatrixRowProps {
  index: number
  /** Where it stands in the list, in pixels. */
  top: number
  product: DistributedProduct
  stores: readonly Store[]
  /** Those in view. */
  shown: readonly Store[]
  /**
   * In pixels, and to be the same for each row, or the columns would not line up. With 0 for all,
   * the cell with the two buttons is hidden.
   */
  widths: { name: number; all: number; before: number; store: number }
  ticks: Ticks
  onTick: OnTick
  disabled: boolean
}

export function MatrixRow({
  index,
  top,
  product,
  stores,
  shown,
  widths,
  ticks,
  onTick,
  disabled,
}: MatrixRowProps) {
  // Counted over all stores, not just those in view, so the figure doesn't change when the matrix
  // is scrolled sideways.
  const ticked = stores.filter((store) => isTicked(ticks, product, store)).length
  // The position is given as aria-rowindex because the rows in the page don't show it when only
  // some are drawn. That index starts at 1, and the first product gets 2, leaving 1 for a row
  // above the products.
  return (
    <tr
      aria-rowindex={index + 2}
      className="absolute top-0 left-0 flex h-12 w-full border-hairline border-b"
      style={{ transform: `translateY(${top}px)` }}
    >
      <th
        scope="row"
        className="sticky left-0 z-10 content-center bg-card px-3 text-left font-normal"
        style={{ width: widths.name }}
      >
        <span title={product.name} className="block truncate font-medium">
          {product.name}
        </span>
        <span className="block truncate text-muted-foreground text-xs tabular-nums">
          {product.sku} · {ticked}/{stores.length}
        </span>
      </th>
      <td hidden={!widths.all} className="flex items-center px-2" style={{ width: widths.all }}>
        {[true, false].map((wanted) => {
          // Both buttons act on all stores of the matrix, including those scrolled out of view.
          const what = wanted ? 'Enable all' : 'Disable all'
          return (
            <Button
              key={what}
              variant="ghost"
              size="icon"
              title={what}
              aria-label={`${what}: ${product.name}`}
              instantTouch={false}
              disabled={disabled}
              className="text-muted-foreground"
              onClick={() => onTick([product], stores, wanted)}
            >
              {wanted ? <CheckCheck /> : <X />}
            </Button>
          )
        })}
      </td>
      <td aria-hidden style={{ width: widths.before }} />
      {shown.map((store) => {
        // The tick shows the wanted state; where that differs from what is sold now, the cell is
        // tinted as unsaved.
        const checked = isTicked(ticks, product, store)
        return (
          <td
            key={store.id}
            className={cn(checked !== isSold(product, store) && 'bg-warning/15')}
            style={{ width: widths.store }}
          >
            <Tick
              label={`${product.name}, ${store.name}`}
              checked={checked}
              disabled={disabled}
              onChange={(wanted) => onTick([product], [store], wanted)}
            />
          </td>
        )
      })}
    </tr>
  )
}
