import { PackageSearch } from 'lucide-react'
import { memo, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useTerminalSettings } from '@/device/settings/useTerminalSettings'
import type { NewCartLine } from '@/sale/cart/cartLine'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import type { SortMode } from '@/terminal/catalogue/catalogueView'
import { useScreenShape } from '@/terminal/settings/useDisplayProfile'
import { EmptyState } from '@/ui/page/EmptyState'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSellUnits } from '../lines/sellUnits'
import { AddDialogs } from './AddDialogs'
import { type Combo, useCombos } from './combos'
import { findByBarcode } from './findByBarcode'
import { findByPlu } from './findByPlu'
import { cellsOf } from './gridLayout'
import { PagedTiles } from './PagedTiles'
import { ScanBox } from './ScanBox'
import { ScanOnlyScreen } from './ScanOnlyScreen'
import type { ScanToSellDialogProps } from './ScanToSellDialog'
import { ScrollingTiles } from './ScrollingTiles'
import { PluBox, SearchBox, SortButton } from './SearchRow'
import { useProductAdd } from './useProductAdd'
import { useProductLooks } from './useProductLooks'
import { useScanToSell } from './useScanToSell'

export interface ProductGridProps {
  /** What is to be seen, narrowed and ordered by the catalogue. */
  products: readonly CatalogueRow[]
  /** All that the branch sells. */
  catalogProducts: readonly CatalogueRow[]
  /** The first of them are still to come. */
  isLoading?: boolean
  categoryColors: Readonly<Record<string, string>>
  searchQuery: string
  onSearchChange: (text: string) => void
  onAddToCart: (line: NewCartLine) => void
  /** True for a code that stands for something else than goods, and has been seen to. */
  takesOtherCode?: (code: string) => Promise<boolean>
  /** Where every product must be scanned: whether this one may go without. */
  allowWithoutScan: ScanToSellDialogProps['allowWithoutScan']
  /** No tiles: goods come by barcode, PLU or name. */
  scanOnly?: boolean
  tenantId: string | null | undefined
  branchId: string | null | undefined
  /** Back to the departments. */
  onBack?: () => void
  sortMode: SortMode
  onSortModeChange?: (mode: SortMode) => void
}

/**
 * The till's goods, and every step from a tile to the finished line. It is drawn anew only when what it is given changes,
 * and so never because of the cart: hand it functions that stay the same.
 */
export const ProductGrid = memo(function ProductGrid(props: ProductGridProps) {
  const { products, catalogProducts, searchQuery, onSearchChange, tenantId, branchId } = props
  const mustScan = useScanToSell(tenantId, branchId)
  const { rows: units } = useSellUnits()
  const withUnits = useMemo(() => new Set(units?.map(({ product_id }) => product_id)), [units])
  const adding = useProductAdd({ onAddToCart: props.onAddToCart, mustScan, withUnits })
  const goBack = useSameFunction(props.onBack)
  const combos = useCombos(tenantId, branchId, searchQuery)

  async function sellScanned(text: string): Promise<boolean> {
    const match = await findByBarcode(catalogProducts, { tenantId, branchId }, text)
    if (!match) return (await props.takesOtherCode?.(text)) ?? false
    adding.addScanned(match)
    return true
  }

  /** Enter sells what was scanned into the search, or the only product that it shows. */
  async function submitSearch(text: string): Promise<boolean> {
    const isShown = text.trim() !== '' && text === searchQuery
    const only = isShown && combos.length === 0 && products.length === 1 && products[0]
    // Nobody waits for a word to be looked up among the barcodes.
    const mayBeCode = !only || /\d/.test(text)
    if (mayBeCode && (await sellScanned(text))) {
      onSearchChange('')
      return true
    }
    if (only) adding.press(only)
    return Boolean(only)
  }

  function sellPlu(plu: string): boolean {
    const row = findByPlu(plu, products, catalogProducts)
    if (row) adding.press(row)
    return row !== undefined
  }

  return (
    // Isolated, so that the browser keeps what it has painted here when a line comes to the order.
    <section aria-label="Products" className="isolate flex min-h-0 min-w-0 flex-1 flex-col gap-2">
      {props.scanOnly ? (
        <ScanOnlyScreen
          catalogue={catalogProducts}
          branchId={branchId}
          searchQuery={searchQuery}
          onSearchChange={onSearchChange}
          onProduct={adding.press}
          onPlu={sellPlu}
          onScan={sellScanned}
        />
      ) : (
        <>
          <div className="flex shrink-0 gap-2 max-lg:flex-wrap low:md:flex-nowrap">
            <SearchBox
              className="max-lg:basis-full low:md:basis-0"
              placeholder="Search products or scan barcode..."
              value={searchQuery}
              onChange={onSearchChange}
              onSubmit={submitSearch}
            />
            <PluBox placeholder="PLU #" onPlu={sellPlu} />
            {props.onSortModeChange && <SortButton mode={props.sortMode} onChange={props.onSortModeChange} />}
          </div>
          {mustScan && <ScanBox onScan={sellScanned} />}
          <Tiles
            products={products}
            isLoading={props.isLoading}
            combos={combos}
            search={searchQuery}
            categoryColors={props.categoryColors}
            tenantId={tenantId}
            branchId={branchId}
            onProduct={adding.press}
            onCombo={adding.pressCombo}
            onBack={goBack}
          />
        </>
      )}
      <AddDialogs
        adding={adding}
        catalogue={catalogProducts}
        tenantId={tenantId}
        branchId={branchId}
        allowWithoutScan={props.allowWithoutScan}
      />
    </section>
  )
})

/** For callers that make a new function each time: no tile is drawn anew for it. */
function useSameFunction(given: (() => void) | undefined): (() => void) | undefined {
  const latest = useRef(given)
  useLayoutEffect(() => {
    latest.current = given
  })
  const same = useCallback(() => latest.current?.(), [])
  return given && same
}

interface GridTilesProps
  extends Pick<
    ProductGridProps,
    'products' | 'isLoading' | 'categoryColors' | 'tenantId' | 'branchId' | 'onBack'
  > {
  combos: Combo[]
  search: string
  onProduct: (row: CatalogueRow) => void
  onCombo: (combo: Combo) => void
}

/** By itself, so that neither a dialog over the tiles nor a key that has found nothing new yet draws any of them. */
const Tiles = memo(function Tiles(props: GridTilesProps) {
  const { products, combos, search, tenantId, branchId, categoryColors, onProduct, onCombo, onBack } = props
  const settings = useTerminalSettings()
  const shape = useScreenShape(settings)
  const { columns, rows } = cellsOf(settings, shape)
  const lookOf = useProductLooks(tenantId, branchId)
  const list = useListNumber(products, search)

  if (products.length === 0 && combos.length === 0) {
    if (props.isLoading) return <TilesToCome columns={columns} rows={rows} />
    return <EmptyState icon={PackageSearch} title="No products found" className="m-auto" />
  }
  const tiles = { products, combos, categoryColors, lookOf, onProduct, onCombo, onBack }
  // A page of a hand-held till would hold four.
  return settings.gridMode === 'paginated' && shape !== 'handheld' ? (
    <PagedTiles {...tiles} list={list} columns={columns} rows={rows} />
  ) : (
    <ScrollingTiles {...tiles} list={list} columns={columns} shape={shape} />
  )
})

function TilesToCome({ columns, rows }: { columns: number; rows: number }) {
  return (
    <div
      role="status"
      aria-label="Loading products"
      className="grid flex-1 auto-rows-fr gap-2"
      style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
    >
      {Array.from({ length: columns * rows }, (_, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same
        <Skeleton key={at} className="rounded-lg" />
      ))}
    </div>
  )
}

/**
 * Grows when the cashier looks at something else. A product that has a new price keeps its place: the catalogue is
 * brought up to date at any moment, and the page must not turn under a finger.
 */
function useListNumber(products: readonly CatalogueRow[], search: string): number {
  const [known, setKnown] = useState({ products, search, number: 0 })
  if (known.products === products && known.search === search) return known.number
  const isSame = known.search === search && haveSamePlaces(known.products, products)
  const number = isSame ? known.number : known.number + 1
  setKnown({ products, search, number })
  return number
}

const haveSamePlaces = (one: readonly CatalogueRow[], other: readonly CatalogueRow[]) =>
  one.length === other.length && one.every(({ id }, at) => id === other[at]!.id)
