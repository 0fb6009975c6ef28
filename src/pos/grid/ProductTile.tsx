import { ArrowLeft, Layers, type LucideIcon } from 'lucide-react'
import { type CSSProperties, memo } from 'react'
import { formatMoney } from '@/shared/money'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { cn } from '@/ui/cn'
import { fastTapHandlers } from '@/ui/fastTap'
import { ProductTileImage } from '../catalogue/ProductTileImage'
import type { Combo } from './combos'
import { filledWith, inkOf } from './tileColours'

const TILE = cn(
  'pressable focus-ring relative flex min-h-22 min-w-0 flex-col overflow-hidden rounded-lg border bg-card p-2 text-left',
  'text-card-foreground hover:border-mark [container-type:size]',
)

/** On the low tiles of a square screen the picture needs the room, and the stripe says the category. */
const TALL_TILES_ONLY = '[@container(height<10rem)]:hidden'

/**
 * On a page that can be swiped or scrolled, the finger that moves it lands on a tile. There the tile sells when the
 * finger is lifted without having moved; elsewhere at once.
 */
const pressHandlers = (isInstant: boolean, press: () => void) =>
  isInstant ? fastTapHandlers(press) : { onClick: press }

interface ProductTileProps {
  row: CatalogueRow
  categoryColour: string | undefined
  /** For a product without a picture. */
  icon: LucideIcon
  isInstant: boolean
  onPress: (row: CatalogueRow) => void
  style?: CSSProperties
}

export const ProductTile = memo(function ProductTile(props: ProductTileProps) {
  const { row, categoryColour = 'var(--primary-base)', icon, isInstant, onPress, style } = props
  const { product, button_color: own } = row
  return (
    <button
      type="button"
      title={product.name}
      className={cn(TILE, own && 'border-transparent hover:border-transparent')}
      style={own ? { ...style, ...filledWith(own) } : style}
      {...pressHandlers(isInstant, () => onPress(row))}
    >
      {!own && <span className="absolute inset-x-0 top-0 h-1" style={{ backgroundColor: categoryColour }} />}
      <span
        className="flex min-h-0 w-full flex-1 items-center justify-center"
        style={own ? undefined : { color: inkOf(categoryColour) }}
      >
        <ProductTileImage src={product.image_url} icon={icon} />
      </span>
      <Name>{product.name}</Name>
      <Price amount={row.price} />
      {!own && product.category && (
        <span
          className={cn('mt-0.5 truncate font-medium text-xs', TALL_TILES_ONLY)}
          style={{ color: inkOf(categoryColour) }}
        >
          {product.category}
        </span>
      )}
    </button>
  )
})

/** A short name stands at its price, and the picture above is as high as its neighbours'. */
function Name({ children }: { children: string }) {
  return (
    <span className="mt-1 flex min-h-10 shrink-0 items-end">
      <span className="line-clamp-2 break-words font-medium text-base leading-5">{children}</span>
    </span>
  )
}

function Price({ amount }: { amount: number }) {
  return (
    <span className="shrink-0 whitespace-nowrap font-semibold text-base tabular-nums leading-6">
      {formatMoney(amount)} <span className="font-normal text-xs">incl.</span>
    </span>
  )
}

interface ComboTileProps {
  combo: Combo
  isInstant: boolean
  onPress: (combo: Combo) => void
}

export const ComboTile = memo(function ComboTile({ combo, isInstant, onPress }: ComboTileProps) {
  return (
    <button
      type="button"
      title={combo.name}
      className={cn(TILE, 'border-primary/40 bg-primary/10')}
      {...pressHandlers(isInstant, () => onPress(combo))}
    >
      <span className="absolute inset-x-0 top-0 h-1 bg-primary" />
      <span className="flex min-h-0 flex-1 items-center justify-center text-primary">
        <Layers aria-hidden className="size-10" strokeWidth={1.5} />
      </span>
      <Name>{combo.name}</Name>
      <Price amount={combo.price} />
      <span className={cn('mt-0.5 font-semibold text-primary text-xs tracking-wide', TALL_TILES_ONLY)}>
        COMBO
      </span>
    </button>
  )
})

export function BackTile({ isInstant, onBack }: { isInstant: boolean; onBack: () => void }) {
  return (
    <button
      type="button"
      className={cn(
        TILE,
        'items-center justify-center gap-2 border-dashed bg-transparent font-medium text-base',
      )}
      {...pressHandlers(isInstant, onBack)}
    >
      <ArrowLeft aria-hidden className="size-8" />
      Back
    </button>
  )
}
