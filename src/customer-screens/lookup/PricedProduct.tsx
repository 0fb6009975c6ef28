import { useState } from 'react'
import { perUnit, quantityText, typedUnitOf } from '@/pos/cart/typedQuantity'
import type { ActionReply } from '@/terminal/terminalProxy'
import { Badge } from '@/ui/Badge'
import { formatZar } from './formatZar'

export interface PricedProductProps {
  product: NonNullable<ActionReply<'check_price'>['product']>
}

/** The price is read from where the customer holds the item, the rest from nearer by. */
export function PricedProduct({ product }: PricedProductProps) {
  const { name, sku, imageUrl, price, packQty, label } = product
  const unit = perUnit(unitOf(product)) || (packQty === 1 ? '' : ' each')
  return (
    // With a picture or without one, the price stands in the same place.
    <div className="grid gap-10 [--picture:min(18rem,30vw,36vh)]">
      <div className="flex min-h-(--picture) items-start gap-8">
        <Picture key={imageUrl} url={imageUrl} />
        <div className="min-w-0">
          <h2 className="wrap-anywhere line-clamp-3 text-balance font-semibold text-5xl leading-tight">
            {name || 'Unknown product'}
          </h2>
          <p className="mt-3 font-mono text-2xl text-muted-foreground">{sku || '—'}</p>
          <div className="mt-5 flex flex-wrap gap-3 *:px-4 *:py-1.5 *:text-xl">
            {packQty !== 1 && <Badge variant="secondary">Pack of {packQty}</Badge>}
            {label && <Badge variant="secondary">{label}</Badge>}
            <StockBadge product={product} />
          </div>
        </div>
      </div>
      <p className="border-t pt-6 text-right">
        <span className="block text-2xl text-muted-foreground">Price incl. VAT</span>
        <span className="whitespace-nowrap font-semibold text-[min(9rem,15vw)] tabular-nums leading-none tracking-tighter">
          {price === null ? '—' : formatZar(price)}
        </span>
        {price !== null && unit && <span className="text-5xl text-muted-foreground">{unit}</span>}
      </p>
    </div>
  )
}

const unitOf = ({ soldUnit }: PricedProductProps['product']) =>
  typedUnitOf({ sold_unit: soldUnit ?? null, allow_decimal_qty: false })

function StockBadge({ product }: PricedProductProps) {
  const { stock } = product
  if (stock === null) return <Badge variant="destructive">Stock unknown</Badge>
  if (stock <= 0) return <Badge variant="destructive">Out of stock</Badge>
  return <Badge variant="secondary">{quantityText(stock, unitOf(product))} in stock</Badge>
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
