import { useQuery } from '@tanstack/react-query'
import { ScanBarcode } from 'lucide-react'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { perUnit, typedUnitOf } from '@/sale/cart/typedQuantity'
import { money } from '@/shared/officeText'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { searchCatalogue } from '@/terminal/catalogue/catalogueView'
import { Badge } from '@/ui/figures/Badge'
import { EmptyState } from '@/ui/page/EmptyState'
import { fastTapHandlers } from '@/ui/touch/fastTap'
import { PluBox, SearchBox } from './SearchRow'
import { tileName } from './tileName'

/** More than one screen of them is no answer. */
const MOST_MATCHES = 24

interface ScanOnlyScreenProps {
  catalogue: readonly CatalogueRow[]
  branchId: string | null | undefined
  searchQuery: string
  onSearchChange: (text: string) => void
  onProduct: (row: CatalogueRow) => void
  onPlu: (plu: string) => boolean
  /** Sells what was scanned; false when nothing has this code. */
  onScan: (code: string) => Promise<boolean>
}

const matchesOf = (catalogue: readonly CatalogueRow[], text: string) =>
  text.trim() ? searchCatalogue(catalogue, text.trim(), MOST_MATCHES) : []

/** For shops that know their goods by barcode and number, and for whose thousands of products no tiles are placed. */
export function ScanOnlyScreen({ catalogue, branchId, onSearchChange, ...props }: ScanOnlyScreenProps) {
  const { searchQuery, onProduct, onPlu, onScan } = props
  const stock = useBranchStock(branchId)
  const wanted = searchQuery.trim()
  const matches = matchesOf(catalogue, searchQuery)

  /** By what stands in the field, which the screen may not have caught up with. */
  async function submit(text: string) {
    const [only, second] = matchesOf(catalogue, text)
    const isSold = await onScan(text)
    if (!isSold && only && !second) onProduct(only)
    if (isSold || (only && !second)) onSearchChange('')
  }

  return (
    <div className="flex min-h-0 flex-1 flex-col gap-4">
      <div className="grid shrink-0 gap-2">
        <p className="flex items-center gap-2 text-muted-foreground">
          <ScanBarcode aria-hidden className="size-5" />
          Scan barcode, enter PLU, or search product
        </p>
        <div className="flex gap-2">
          <SearchBox
            autoFocus
            placeholder="Scan or type here…"
            value={searchQuery}
            onChange={onSearchChange}
            onSubmit={submit}
          />
          <PluBox placeholder="PLU" onPlu={onPlu} />
        </div>
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto overscroll-contain">
        {!wanted ? (
          <EmptyState
            icon={ScanBarcode}
            title="Waiting for scan…"
            description="Or start typing to find a product."
          />
        ) : matches.length === 0 ? (
          <EmptyState icon={ScanBarcode} title={`No products match "${searchQuery}"`} />
        ) : (
          <>
            <h2 className="mb-2 font-medium">
              {matches.length} {matches.length === 1 ? 'match' : 'matches'} — tap to add
            </h2>
            <div className="grid grid-cols-2 gap-2 md:grid-cols-3 lg:grid-cols-4">
              {matches.map((row) => (
                <StockMatchTile
                  key={row.id}
                  row={row}
                  quantity={stock.get(row.product.id)}
                  onPress={onProduct}
                />
              ))}
            </div>
          </>
        )}
      </div>
    </div>
  )
}

/** Below this somebody should fetch more from the back. */
const LOW_STOCK = 5

interface StockMatchTileProps {
  row: CatalogueRow
  /** Undefined for what isn't counted. */
  quantity: number | undefined
  onPress: (row: CatalogueRow) => void
}

function StockMatchTile({ row, quantity, onPress }: StockMatchTileProps) {
  const { product, price } = row
  return (
    <button
      type="button"
      data-rollover
      title={product.name}
      className="pressable-tile focus-ring grid min-h-28 content-between gap-1 rounded-md bg-key p-3 text-left"
      {...fastTapHandlers(() => onPress(row))}
    >
      <span className="line-clamp-3 font-semibold leading-5">{tileName(product.name)}</span>
      {quantity !== undefined && (
        <Badge variant={quantity <= 0 ? 'destructive' : quantity < LOW_STOCK ? 'warning' : 'success'}>
          {quantity} on hand
        </Badge>
      )}
      <span className="flex flex-wrap items-baseline justify-between gap-x-2">
        <span className="truncate font-mono text-muted-foreground text-xs">
          {product.plu_code || product.barcode || product.sku}
        </span>
        <span className="font-semibold tabular-nums">{money(price) + perUnit(typedUnitOf(product))}</span>
      </span>
    </button>
  )
}

const FRESH_MS = 60_000
const UNKNOWN: ReadonlyMap<string, number> = new Map()

function useBranchStock(branchId: string | null | undefined): ReadonlyMap<string, number> {
  const { data } = useQuery({
    queryKey: ['pos-branch-stock', branchId],
    queryFn: async () => {
      const rows = await selectWithProxyFallback('branch_stock', branchId!, async () => ({
        data: await readAllPages((from, to) =>
          backendClient
            .from('branch_stock')
            .select('*')
            .eq('branch_id', branchId!)
            .order('id')
            .range(from, to),
        ),
        error: null,
      }))
      return new Map(rows.map(({ product_id, quantity }) => [product_id, Number(quantity ?? 0)]))
    },
    enabled: Boolean(branchId),
    staleTime: FRESH_MS,
  })
  return data ?? UNKNOWN
}
