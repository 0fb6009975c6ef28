import { useState } from 'react'
import type { ActionReply } from '@/device/terminalProxy'
import { perUnit, quantityText, typedUnitOf } from '@/sale/cart/typedQuantity'
import { Badge } from '@/ui/figures/Badge'
import { formatZar } from './formatZar'

export interface PricedProductProps {
  product: NonNullable<ActionReply<'check_price'>['product']>
}

/** The price is read from where the customer holds the item, the rest from nearer by. All of it fits on a low screen. */
export function PricedProduct({ product }: PricedProductProps) {
  const { name, sku, imageUrl, packQty, label } = product
  return (
    // With a picture or without one, the price stands in the same place.
    <div className="grid gap-[min(2.5rem,4vh)] [--picture:min(18rem,30vw,34vh)]">
      <div className="flex min-h-(--picture) items-start gap-8">
        <Picture key={imageUrl} url={imageUrl} />
        <div className="min-w-0">
          <h2 className="wrap-anywhere line-clamp-3 text-balance font-semibold text-[clamp(1.75rem,6vh,3rem)] leading-tight">
            {name || 'Unknown product'}
          </h2>
          <div className="mt-[min(1.25rem,3vh)] flex flex-wrap items-center gap-3">
            <p className="mr-3 font-mono text-2xl text-muted-foreground">{sku || '—'}</p>
            {packQty !== 1 && <Badge {...FACT}>Pack of {packQty}</Badge>}
            {label && <Badge {...FACT}>{label}</Badge>}
            <StockBadge product={product} />
          </div>
        </div>
      </div>
      <div className="@container border-t pt-[min(1.5rem,3vh)] text-right">
        <p className="text-2xl text-muted-foreground">Price incl. VAT</p>
        <Price {...product} />
      </div>
    </div>
  )
}

const FACT = { variant: 'secondary', className: 'px-4 py-1.5 text-xl' } as const

/** Against the size of the price. */
const UNIT_SIZE = 0.35

/** As large as the screen is wide and high enough for, for a price that lacks its last digit is another one. */
function Price(product: PricedProductProps['product']) {
  const { price, packQty } = product
  if (price === null) return <p className="font-semibold text-9xl leading-none">—</p>
  const text = formatZar(price)
  const unit = perUnit(unitOf(product)) || (packQty === 1 ? '' : ' each')
  const length = text.length + unit.length * UNIT_SIZE
  return (
    <p
      className="whitespace-nowrap font-semibold tabular-nums leading-none tracking-tighter"
      style={{ fontSize: `min(9rem, 20vh, ${150 / length}cqw)` }}
    >
      {text}
      <span
        className="font-normal text-muted-foreground tracking-normal"
        style={{ fontSize: `${UNIT_SIZE}em` }}
      >
        {unit}
      </span>
    </p>
  )
}

const unitOf = ({ soldUnit }: PricedProductProps['product']) =>
  typedUnitOf({ sold_unit: soldUnit ?? null, allow_decimal_qty: false })

function StockBadge({ product }: PricedProductProps) {
  const { stock } = product
  if (stock === null)
    return (
      <Badge {...FACT} variant="destructive">
        Stock unknown
      </Badge>
    )
  if (stock <= 0)
    return (
      <Badge {...FACT} variant="destructive">
        Out of stock
      </Badge>
    )
  return <Badge {...FACT}>{quantityText(stock, unitOf(product))} in stock</Badge>
}

function Picture({ url }: { url: string | null }) {
  const [isBroken, setBroken] = useState(false)
  if (!url || isBroken) return null
  return (
    <img
      src={url}
      alt=""
      className="size-(--picture) shrink-0 rounded-lg bg-white object-contain"
      onError={() => setBroken(true)}
    />
  )
}
