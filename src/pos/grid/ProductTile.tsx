import { ArrowLeft, Layers, type LucideIcon } from 'lucide-react'
import { type CSSProperties, type MouseEvent, memo, useDeferredValue, useRef } from 'react'
import { formatMoney } from '@/shared/money'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { fastTapHandlers } from '@/ui/fastTap'
import { ProductTileImage } from '../catalogue/ProductTileImage'
import type { Combo } from './combos'
import { filledWith, markedWith } from './tileColours'

/*
 * Every key of a search draws a page of tiles, on the slowest device that a shop has. So a tile is made of few elements,
 * its classes are plain texts, and only the button itself has colours of its own.
 */
const TILE =
  'pressable-tile focus-ring flex min-h-22 min-w-0 flex-col justify-end rounded-lg border p-2 text-left [contain:size]'
const CARD = `${TILE} bg-card hover:border-mark`
const FILLED = `${TILE} border-transparent`
const COMBO = `${TILE} border-primary/40 bg-[linear-gradient(var(--primary-fill)_0.25rem,transparent_0)] bg-primary/10 bg-no-repeat text-primary hover:border-mark`
const BACK =
  'pressable-tile focus-ring flex min-h-22 min-w-0 flex-col items-center justify-center gap-2 rounded-lg border border-dashed p-2 font-medium text-base hover:border-mark'

const ICON = 'm-auto size-10 min-h-0 shrink'
/** A short name stands at its price, and the picture above is as high as its neighbours'. */
const NAME =
  'mt-1 -mr-1.5 line-clamp-2 min-h-10 shrink-0 content-end break-words font-medium text-base leading-5'
const PRICE =
  '-mr-2 shrink-0 overflow-x-clip whitespace-nowrap font-semibold text-base tabular-nums leading-6'
/** On the low tiles of a square screen the picture needs the room, and the stripe says the category. */
const BADGE =
  'max-h-[clamp(0px,(var(--tile-height)-10rem)*999,1.125rem)] shrink-0 overflow-clip text-ellipsis whitespace-nowrap font-medium text-xs leading-4.5'

/**
 * On a page that can be swiped or scrolled, the finger that moves it lands on a tile. There the tile sells when the
 * finger is lifted without having moved; elsewhere at once.
 */
const pressHandlers = (isInstant: boolean, press: (event: MouseEvent) => void) =>
  isInstant ? fastTapHandlers(press) : { onClick: press }

/**
 * A tile stays in its place while a search changes its product. A finger or a mouse that went down on one product must
 * not sell the next when it is lifted.
 */
function useProductPress(row: CatalogueRow, onPress: (row: CatalogueRow) => void) {
  const touched = useRef<string | null>(null)
  return {
    onPointerDownCapture: () => {
      touched.current = row.id
    },
    press: ({ type, detail }: MouseEvent) => {
      const isKey = type === 'click' && detail === 0
      if (isKey || touched.current === row.id) onPress(row)
    },
  }
}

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
  const { press, onPointerDownCapture } = useProductPress(row, onPress)
  // Names and prices are what a search is read by. Pictures cost half as much again and follow when no key waits.
  const hasPicture = useDeferredValue(product.id) === product.id
  const text = own ? '' : ' text-card-foreground'
  return (
    <button
      type="button"
      title={product.name}
      className={own ? `${FILLED} ${filledWith(own)}` : `${CARD} ${markedWith(categoryColour)}`}
      style={style}
      onPointerDownCapture={onPointerDownCapture}
      {...pressHandlers(isInstant, press)}
    >
      {hasPicture && <ProductTileImage key={product.image_url} src={product.image_url} icon={icon} />}
      <span className={NAME + text}>{product.name}</span>
      <span className={PRICE + text}>
        {formatMoney(row.price)} <span className="font-normal text-xs">incl.</span>
      </span>
      {!own && product.category && <span className={BADGE}>{product.category}</span>}
    </button>
  )
})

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
      className={COMBO}
      {...pressHandlers(isInstant, () => onPress(combo))}
    >
      <Layers aria-hidden className={ICON} strokeWidth={1.5} />
      <span className={`${NAME} text-card-foreground`}>{combo.name}</span>
      <span className={`${PRICE} text-card-foreground`}>
        {formatMoney(combo.price)} <span className="font-normal text-xs">incl.</span>
      </span>
      <span className={`${BADGE} font-semibold tracking-wide`}>COMBO</span>
    </button>
  )
})

export function BackTile({ isInstant, onBack }: { isInstant: boolean; onBack: () => void }) {
  return (
    <button type="button" className={BACK} {...pressHandlers(isInstant, onBack)}>
      <ArrowLeft aria-hidden className="size-8" />
      Back
    </button>
  )
}
