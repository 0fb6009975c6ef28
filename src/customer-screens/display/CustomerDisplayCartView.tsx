/*
 * Draws the running sale from what the till last sent: business and total on top, the cart lines
 * below, then a discount if there is one. An article that was just added lies over the lines and
 * the discount, but not over the header. Nothing here is kept in state; the one effect only keeps
 * the end of the list in sight.
 */
import { ShoppingCart } from 'lucide-react'
import { useEffect, useRef } from 'react'
import type { CustomerDisplayCartLine } from '@/pos/customer-display/messages'
import { lineAmount } from '@/sale/cart/totals'
import { perUnit, quantityText } from '@/sale/cart/typedQuantity'
import { BusinessLogo, DisplayFigure, DisplayScreen, displayAmount } from './DisplayScreen'
import type { FollowedTill } from './followTill'

/** What the customer buys, and what it costs. The total stays in sight whatever lies over the lines. */
export function CustomerDisplayCartView({ businessName, logoUrl, sale, added, products }: FollowedTill) {
  // The page can hold this view for a moment after the cart was emptied or the sale has gone, so
  // `sale` may be null. The defaults then give an empty list, without total or discount.
  const { cart = [], total = 0, discountAmount = 0 } = sale ?? {}
  return (
    <DisplayScreen className="pb-[0.4em]">
      <header className="flex items-end justify-between gap-[1em] border-foreground/40 border-b pb-[0.8em] portrait:flex-col portrait:items-stretch">
        <div className="flex min-w-0 items-center gap-[0.6em]">
          {logoUrl && <BusinessLogo businessName={businessName} logoUrl={logoUrl} />}
          <h1 className="line-clamp-2 font-semibold text-[1.1em]">{businessName}</h1>
        </div>
        {cart.length > 0 && (
          <p className="shrink-0 text-right text-muted-foreground">
            Total
            <output className="block">
              <DisplayFigure amount={total} size={4} className="text-foreground" />
            </output>
          </p>
        )}
      </header>
      <div className="relative -mx-[1.5em] flex min-h-0 flex-1 flex-col px-[1.5em]">
        <CartLines cart={cart} />
        {discountAmount > 0 && (
          <p className="flex justify-between border-foreground/40 border-t py-[0.5em] tabular-nums">
            Discount <span>{displayAmount(-discountAmount)}</span>
          </p>
        )}
        <CustomerDisplayEventOverlay added={added} products={products} />
      </div>
    </DisplayScreen>
  )
}

function CartLines({ cart }: { cart: CustomerDisplayCartLine[] }) {
  const list = useRef<HTMLUListElement>(null)
  // The effect below runs anew when the number of lines changes. A new quantity on an existing
  // line doesn't run it.
  const count = cart.length
  // Nobody can scroll here: the newest line is the one that is looked for. A discount below the list takes room from it, and so
  // does whoever turns the screen.
  useEffect(() => {
    // The list is rendered even when the cart is empty, so the ref is set before the effect runs.
    const current = list.current!
    const showNewest = () => {
      // The browser limits this to the furthest position there is: 900 pixels of lines in a list
      // 600 high end at 300.
      current.scrollTop = count > 0 ? current.scrollHeight : 0
      // Has to be read after the line above, once the browser has limited the value. It is 0 when
      // all lines fit, and then the fade at the upper edge stays off, since nothing is hidden
      // there.
      current.toggleAttribute('data-scrolled', current.scrollTop > 0)
    }
    showNewest()
    // Watches the height that the list gets from the layout. The list hides its overflow, so it
    // can shrink without losing lines, and the scroll position must be set again.
    const observer = new ResizeObserver(showNewest)
    observer.observe(current)
    return () => observer.disconnect()
  }, [count])
  return (
    <ul
      ref={list}
      className="min-h-0 overflow-hidden data-scrolled:[mask-image:linear-gradient(transparent,black_2em)]"
    >
      {cart.map((line) => (
        <li
          key={line.key}
          className="flex items-baseline justify-between gap-[1em] border-hairline border-b py-[0.45em] last:border-0"
        >
          <span className="min-w-0">
            <span className="font-medium">{line.name}</span>
            {line.variantName && ` (${line.variantName})`}
            <span className="ml-[0.6em] whitespace-nowrap text-muted-foreground tabular-nums">
              {quantityOf(line)}
            </span>
          </span>
          <span className="whitespace-nowrap tabular-nums">{displayAmount(lineAmount(line))}</span>
        </li>
      ))}
    </ul>
  )
}

/**
 * A quantity of 2 without a unit, or with `each`, gets an `x` before the text of `quantityText`.
 * With another unit that text stands alone.
 */
function quantityOf({ quantity, typedUnit }: CustomerDisplayCartLine): string {
  const text = quantityText(quantity, typedUnit)
  return typedUnit && typedUnit !== 'each' ? text : `x${text}`
}

/** Names what has just been rung up, in the place of the lines. */
function CustomerDisplayEventOverlay({ added, products }: Pick<FollowedTill, 'added' | 'products'>) {
  // The element below is keyed by `added.key`, so the next article gets a new one and the fade
  // plays again, even if it has the same name.
  if (!added) return null
  // Found by the exact name, and the first match counts. An article that is not among the
  // products, or has no picture, gets the cart icon.
  const picture = products.find(({ name }) => name === added.name)?.image_url
  return (
    <div
      key={added.key}
      className="absolute inset-0 flex animate-fade-in items-center gap-[1.5em] bg-background p-[1.5em] portrait:flex-col portrait:justify-center portrait:text-center"
    >
      <div className="grid aspect-square h-full max-h-[14em] shrink-0 place-content-center overflow-hidden rounded-[0.8em] bg-card portrait:h-auto portrait:w-3/5">
        {picture ? (
          <img src={picture} alt="" className="size-full object-cover" />
        ) : (
          <ShoppingCart aria-hidden strokeWidth={1.25} className="size-[4em] text-muted-foreground" />
        )}
      </div>
      <div className="min-w-0">
        <p className="text-muted-foreground">Added to your order</p>
        <p className="my-[0.1em] line-clamp-2 text-balance font-semibold text-[2em] leading-[1.15]">
          {added.name}
        </p>
        <p className="text-[1.6em] tabular-nums">{displayAmount(added.price) + perUnit(added.typedUnit)}</p>
      </div>
    </div>
  )
}
