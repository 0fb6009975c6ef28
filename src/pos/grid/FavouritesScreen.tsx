import { useMemo } from 'react'
import { formatMoney } from '@/shared/money'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { getThumbUrl } from '@/terminal/catalogue/productImageCache'
import type { PosDepartment } from '@/terminal/catalogue/usePosDepartments'
import { playAddToCartSound } from '../alertSounds'
import type { NewCartLine } from '../cart/cartLine'
import type { CategoryTileStyle } from '../catalogue/categoryTiles'
import { lineOf } from './catalogueLine'
import { DepartmentTiles } from './DepartmentTiles'
import { favouriteDepartments, favouriteItems, rememberTileOrder, useSoldQuantities } from './favourites'

interface FavouritesScreenProps {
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
      <section className="flex h-55 shrink-0 flex-col gap-2">
        <header className="flex items-baseline gap-2">
          <h2 className="font-semibold text-lg">Favourite Items</h2>
          <span className="text-muted-foreground text-sm">Most sold · last 30 days</span>
        </header>
        <div className="flex min-h-0 flex-1 gap-2 overflow-x-auto overscroll-contain pb-1">
          {items.map((row) => (
            <FavouriteItem
              key={row.id}
              row={row}
              onPress={() => {
                onAddToCart(lineOf(row))
                playAddToCartSound()
              }}
            />
          ))}
        </div>
      </section>
    </div>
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

function FavouriteItem({ row, onPress }: { row: CatalogueRow; onPress: () => void }) {
  const { product, price } = row
  const image = getThumbUrl(product.image_url)
  return (
    <button
      type="button"
      title={product.name}
      className="pressable-tile focus-ring relative flex w-37.5 shrink-0 flex-col overflow-hidden rounded-lg border bg-card text-left hover:border-mark"
      onClick={onPress}
    >
      <span className="flex min-h-0 w-full flex-1 items-center justify-center bg-muted">
        {image ? (
          <img src={image} alt="" decoding="async" className="size-full object-cover" />
        ) : (
          <span aria-hidden className="font-semibold text-4xl text-muted-foreground">
            {product.name.charAt(0).toUpperCase() || '·'}
          </span>
        )}
      </span>
      <span className="absolute top-1.5 right-1.5 rounded-full bg-card px-2 py-0.5 font-semibold text-sm tabular-nums shadow-card">
        {formatMoney(price)}
      </span>
      <span className="px-2 py-1">
        <span className="line-clamp-2 min-h-10 break-words font-medium leading-5">
          {product.name || 'Unnamed'}
        </span>
      </span>
    </button>
  )
}
