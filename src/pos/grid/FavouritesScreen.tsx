import { useMemo, useState } from 'react'
import type { NewCartLine } from '@/sale/cart/cartLine'
import { perUnit, typedUnitOf } from '@/sale/cart/typedQuantity'
import { money } from '@/shared/officeText'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { getThumbUrl } from '@/terminal/catalogue/productImageCache'
import type { PosDepartment } from '@/terminal/catalogue/usePosDepartments'
import { playAddToCartSound } from '../alertSounds'
import type { CategoryTileStyle } from '../catalogue/categoryTiles'
import { withModifiers } from '../lines/chosenLine'
import { ModifierDialog } from '../lines/ModifierDialog'
import { requiredGroups } from '../lines/modifiers'
import { lineOf } from './catalogueLine'
import { DepartmentTiles } from './DepartmentTiles'
import { favouriteDepartments, favouriteItems, rememberTileOrder, useSoldQuantities } from './favourites'
import { tonedWith } from './tileColours'
import { tileName } from './tileName'
import { type ProductLook, useProductLooks } from './useProductLooks'

interface FavouritesScreenProps {
  tenantId: string | null | undefined
  branchId: string | null | undefined
  allDepartments: readonly PosDepartment[]
  rootDepartments: readonly PosDepartment[]
  products: readonly CatalogueRow[]
  tileStyles: ReadonlyMap<string, CategoryTileStyle>
  onDepartmentClick: (department: PosDepartment) => void
  onAddToCart: (line: NewCartLine) => void
}

/** The till's first view: what sells most is one tap away. */
export function FavouritesScreen(props: FavouritesScreenProps) {
  const { branchId, allDepartments, rootDepartments, products, tileStyles, onDepartmentClick, onAddToCart } =
    props
  const sold = useSoldQuantities(branchId)
  const lookOf = useProductLooks(props.tenantId, branchId)
  const departments = useMemo(
    () =>
      inKnownOrder(
        'cats',
        branchId,
        favouriteDepartments(rootDepartments, allDepartments, products, sold),
        sold,
      ),
    [branchId, rootDepartments, allDepartments, products, sold],
  )
  const items = useMemo(
    () => inKnownOrder('items', branchId, favouriteItems(products, sold), sold),
    [branchId, products, sold],
  )

  const [asked, ask] = useState<CatalogueRow | null>(null)
  const sell = (row: CatalogueRow) => {
    playAddToCartSound()
    if (requiredGroups(row.product.modifier_groups ?? []).length > 0) ask(row)
    else onAddToCart(lineOf(row))
  }

  return (
    <div className="flex min-h-0 min-w-0 flex-1 flex-col gap-3">
      <DepartmentTiles
        shown={departments}
        allDepartments={allDepartments}
        styles={tileStyles}
        onDepartment={onDepartmentClick}
        heading={(page, pages) =>
          page === 0
            ? { title: 'Favourite Categories', caption: 'Top sellers · last 30 days' }
            : { title: 'All Categories', caption: `Page ${page + 1} of ${pages}` }
        }
      />
      <section className="flex h-55 shrink-0 flex-col gap-2 low:h-38">
        <header className="flex items-baseline gap-2">
          <h2 className="font-semibold">Favourite Items</h2>
          <span className="text-muted-foreground text-sm">Most sold · last 30 days</span>
        </header>
        <div className="flex min-h-0 flex-1 gap-2 overflow-x-auto overscroll-contain pb-1">
          {items.map((row) => (
            <FavouriteItem key={row.id} row={row} look={lookOf(row)} onPress={() => sell(row)} />
          ))}
        </div>
      </section>
      {asked && <RequiredChoices row={asked} onClose={() => ask(null)} onAddToCart={onAddToCart} />}
    </div>
  )
}

interface RequiredChoicesProps extends Pick<FavouritesScreenProps, 'onAddToCart'> {
  row: CatalogueRow
  onClose: () => void
}

/** A favourite is one tap. It is asked for only what the kitchen can't do without. */
function RequiredChoices({ row, onClose, onAddToCart }: RequiredChoicesProps) {
  const line = lineOf(row)
  return (
    <ModifierDialog
      open
      onOpenChange={onClose}
      productId={line.productId}
      productName={line.name}
      basePrice={line.price}
      initialGroups={requiredGroups(row.product.modifier_groups ?? [])}
      onConfirm={(choices, _, note) => {
        playAddToCartSound()
        onAddToCart(withModifiers(line, choices, note))
      }}
    />
  )
}

/** The order is remembered as soon as it rests on sales, and not on what stood in while they were read. */
function inKnownOrder<Tile extends { id: string }>(
  kind: 'items' | 'cats',
  branchId: string | null | undefined,
  tiles: Tile[],
  sold: ReadonlyMap<string, number> | null,
): Tile[] {
  if (!sold) return tiles
  const byId = new Map(tiles.map((tile) => [tile.id, tile]))
  const order = rememberTileOrder(`pos-fav-${kind}-order:${branchId ?? 'none'}`, [...byId.keys()])
  return order.flatMap((id) => byId.get(id) ?? [])
}

interface FavouriteItemProps {
  row: CatalogueRow
  look: ProductLook
  onPress: () => void
}

function FavouriteItem({ row, look, onPress }: FavouriteItemProps) {
  const { product, price } = row
  const image = getThumbUrl(product.image_url)
  return (
    <button
      type="button"
      data-rollover
      title={product.name}
      className={`pressable-tile focus-ring relative flex w-37.5 shrink-0 flex-col overflow-hidden rounded-md p-2.5 text-left ${tonedWith(look.colour ?? 'var(--foreground-base)')}`}
      onClick={onPress}
    >
      {image ? (
        <img
          src={image}
          alt=""
          decoding="async"
          className="mb-1.5 min-h-0 w-full flex-1 rounded-sm object-contain"
        />
      ) : (
        <span
          aria-hidden
          className="low:hidden absolute right-2 -bottom-1 font-semibold text-7xl leading-none opacity-20"
        >
          {product.name.charAt(0).toUpperCase() || '·'}
        </span>
      )}
      <span
        className={`${image ? 'line-clamp-2' : 'line-clamp-3 text-lg'} shrink-0 break-words font-semibold text-card-foreground leading-[1.2]`}
      >
        {tileName(product.name) || 'Unnamed'}
      </span>
      <span className="mt-auto text-card-foreground tabular-nums">
        {money(price) + perUnit(typedUnitOf(product))}
      </span>
    </button>
  )
}
