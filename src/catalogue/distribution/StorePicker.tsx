import { useQuery } from '@tanstack/react-query'
import { useVirtualizer } from '@tanstack/react-virtual'
import { useRef, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { count, money } from '@/shared/officeText'
import { resolveRetailPrice } from '@/shared/prices'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { EmptyState } from '@/ui/page/EmptyState'
import { askToDiscard } from '@/ui/record/useLeaveGuard'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { type DistributedProduct, isSold, isTicked, type Store, storePricesQuery } from './stockDistribution'
import { Tick } from './Tick'
import type { TicksState } from './useTicks'

const ROW_HEIGHT = 52

interface StorePickerProps {
  stores: readonly Store[]
  /** What the filters have left. */
  products: readonly DistributedProduct[]
  everyProduct: readonly DistributedProduct[]
  picker: TicksState
  closed: boolean
}

/** All that one branch sells: what a new one needs on its first day. */
export function StorePicker({ stores, products, everyProduct, picker, closed }: StorePickerProps) {
  const { branchId } = usePortalContext().context
  // Who stands in a branch, or keeps one alone, has chosen already.
  const [storeId, setStoreId] = useState(() => branchId ?? (stores.length === 1 ? stores[0]!.id : ''))
  const store = stores.find(({ id }) => id === storeId)

  async function choose(id: string) {
    if (id === storeId || (picker.count > 0 && !(await askToDiscard()))) return
    picker.discard()
    setStoreId(id)
  }

  const ticked = store && everyProduct.filter((product) => isTicked(picker.ticks, product, store)).length
  const disabled = closed || picker.isSaving
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <span className="max-sm:sr-only">Branch:</span>
        <SearchSelect
          aria-label="Branch"
          placeholder="Select a branch…"
          className="h-control-sm w-64 max-sm:w-full"
          disabled={picker.isSaving}
          options={stores.map(({ id, name, code }) => ({ value: id, label: name, detail: code ?? '' }))}
          value={storeId}
          onValueChange={(id) => void choose(id)}
        />
        {store && (
          <>
            <p className="tabular-nums">
              {count(ticked)} of {count(everyProduct.length)} items selected
            </p>
            <span className="ml-auto flex gap-2 max-sm:ml-0">
              {[true, false].map((wanted) => (
                <Button
                  key={String(wanted)}
                  size="sm"
                  variant="outline"
                  disabled={disabled || products.length === 0}
                  onClick={() => picker.tick(products, [store], wanted)}
                >
                  {wanted ? 'Select all (filtered)' : 'Deselect all (filtered)'}
                </Button>
              ))}
            </span>
          </>
        )}
      </div>
      {store ? (
        <>
          <p className="text-muted-foreground text-xs">
            Tick the items this branch should carry. Unticked items will not appear on its POS or stock.
          </p>
          <ProductGrid store={store} products={products} picker={picker} disabled={disabled} />
        </>
      ) : (
        <EmptyState title="Pick a branch above to start." />
      )}
    </>
  )
}

interface ProductGridProps {
  store: Store
  products: readonly DistributedProduct[]
  picker: TicksState
  disabled: boolean
}

function ProductGrid({ store, products, picker, disabled }: ProductGridProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const lanes = useMediaQuery(PHONE) ? 1 : 3
  const { data: prices } = useQuery(storePricesQuery(store.id))
  const rows = useVirtualizer({
    count: Math.ceil(products.length / lanes),
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_HEIGHT,
    overscan: 6,
  })
  if (products.length === 0) return <EmptyState title="No items match your filters" />
  return (
    <div ref={scroller} className="-mx-3 min-h-0 grow overflow-auto border-t [overflow-anchor:none]">
      <div className="relative" style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ index, start }) => (
          <div
            key={index}
            className="absolute inset-x-0 top-0 grid border-hairline border-b"
            style={{
              height: ROW_HEIGHT,
              transform: `translateY(${start}px)`,
              gridTemplateColumns: `repeat(${lanes}, minmax(0, 1fr))`,
            }}
          >
            {products.slice(index * lanes, (index + 1) * lanes).map((product) => {
              const checked = isTicked(picker.ticks, product, store)
              return (
                <Tick
                  key={product.id}
                  checked={checked}
                  disabled={disabled}
                  className={cn(checked !== isSold(product, store) && 'bg-warning/15')}
                  onChange={(wanted) => picker.tick([product], [store], wanted)}
                >
                  <span className="min-w-0">
                    <span className="block truncate font-medium">{product.name}</span>
                    <span className="block truncate text-muted-foreground text-xs tabular-nums">
                      {product.sku}
                      {/* Until the store's own prices are known, the product's could be wrong there. */}
                      {prices && ` · ${money(resolveRetailPrice(product, prices.get(product.id)))}`}
                    </span>
                  </span>
                </Tick>
              )
            })}
          </div>
        ))}
      </div>
    </div>
  )
}
