import { ArrowLeft, Layers } from 'lucide-react'
import { type CSSProperties, type MouseEvent, memo, useDeferredValue, useRef } from 'react'
import { perUnit, typedUnitOf } from '@/sale/cart/typedQuantity'
import { money } from '@/shared/officeText'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { fastTapHandlers } from '@/ui/touch/fastTap'
import { ProductTileImage } from '../catalogue/ProductTileImage'
import type { Combo } from './combos'
import { filledWith, tonedWith } from './tileColours'
import { tileName } from './tileName'
import type { ProductLook } from './useProductLooks'

/*
 * Every key of a search draws a page of tiles, on the slowest device that a shop has. So a tile is made of few elements,
 * its classes are plain texts, and only the button itself has colours of its own.
 */
const TILE =
  'pressable-tile focus-ring flex min-h-22 min-w-0 flex-col rounded-md p-2.5 text-left [contain:size]'
const COMBO = `${TILE} bg-muted text-muted-foreground`
const BACK =
  'pressable-tile focus-ring flex min-h-22 min-w-0 flex-col items-center justify-center gap-1 rounded-md bg-key font-medium text-lg'

/** Its size is the page's, which knows how large the tiles are. */
const NAME = 'shrink-0 break-words font-semibold leading-[1.2]'
/** Beside a picture the name needs less room than it has alone. */
const SHORT = `${NAME} line-clamp-2`
const LONG = `${NAME} line-clamp-[var(--name-lines,3)]`
const PRICE =
  'mt-auto -mr-2 shrink-0 overflow-x-clip whitespace-nowrap text-[0.9em] tabular-nums leading-normal'
const INCL = 'font-normal text-muted-foreground text-xs'
/** Low tiles keep their room for the name: the colour says the department. */
const CATEGORY =
  'flex max-h-[clamp(0px,(var(--tile-height)-8.25rem)*999,1.125rem)] shrink-0 items-center gap-1 overflow-clip whitespace-nowrap text-xs leading-4.5'
const ICON = 'size-3.5 shrink-0'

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
  look: ProductLook
  isInstant: boolean
  onPress: (row: CatalogueRow) => void
  style?: CSSProperties
}

export const ProductTile = memo(function ProductTile(props: ProductTileProps) {
  const { row, categoryColour = 'var(--foreground-base)', look, isInstant, onPress, style } = props
  const { product, button_color: own } = row
  const { press, onPointerDownCapture } = useProductPress(row, onPress)
  // Names and prices are what a search is read by. Pictures cost half as much again and follow when no key waits.
  const hasPicture = useDeferredValue(product.id) === product.id && Boolean(product.image_url)
  const text = own ? '' : ' text-card-foreground'
  return (
    <button
      type="button"
      data-rollover
      title={product.name}
      className={`${TILE} ${own ? filledWith(own) : tonedWith(look.colour ?? categoryColour)}`}
      style={style}
      onPointerDownCapture={onPointerDownCapture}
      {...pressHandlers(isInstant, press)}
    >
      {hasPicture && <ProductTileImage key={product.image_url} src={product.image_url} />}
      <span className={(product.image_url ? SHORT : LONG) + text}>{tileName(product.name)}</span>
      <span className={PRICE + text}>
        {money(row.price)}
        <span className={own ? 'text-xs' : INCL}>{perUnit(typedUnitOf(product))} incl.</span>
      </span>
      {!own && product.category && (
        <span className={CATEGORY}>
          <look.icon aria-hidden className={ICON} />
          <span className="text-muted-foreground">{product.category}</span>
        </span>
      )}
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
      <span className={`${LONG} text-card-foreground`}>{combo.name}</span>
      <span className={`${PRICE} text-card-foreground`}>
        {money(combo.price)} <span className={INCL}>incl.</span>
      </span>
      <span className={CATEGORY}>
        <Layers aria-hidden className={ICON} />
        COMBO
      </span>
    </button>
  )
})

export function BackTile({ isInstant, onBack }: { isInstant: boolean; onBack: () => void }) {
  return (
    <button type="button" className={BACK} {...pressHandlers(isInstant, onBack)}>
      <ArrowLeft aria-hidden className="size-7" />
      Back
    </button>
  )
}
