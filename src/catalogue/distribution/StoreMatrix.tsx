import { useVirtualizer } from '@tanstack/react-virtual'
import { useMemo, useRef } from 'react'
import { cn } from '@/ui/cn'
import { Checkbox } from '@/ui/fields/Checkbox'
import { WIDE_CARD } from '@/ui/ground'
import { EmptyState } from '@/ui/page/EmptyState'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { MatrixRow } from './MatrixRow'
import { type DistributedProduct, isTicked, type Store, type Ticks } from './stockDistribution'

const ROW_HEIGHT = 48
/** A phone has room for two stores, without the buttons that tick all of them. */
const WIDTHS = { name: 256, all: 104, store: 112 }
const WIDTHS_ON_PHONES = { name: 158, all: 0, store: 112 }

export type OnTick = (
  products: readonly DistributedProduct[],
  stores: readonly Store[],
  wanted: boolean,
) => void

interface StoreMatrixProps {
  stores: readonly Store[]
  products: readonly DistributedProduct[]
  ticks: Ticks
  onTick: OnTick
  disabled: boolean
}

/** Products down, branches across. Of 600,000 ticks only those in view are drawn. */
export function StoreMatrix({ stores, products, ticks, onTick, disabled }: StoreMatrixProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const { name, all, store } = useMediaQuery(PHONE) ? WIDTHS_ON_PHONES : WIDTHS
  const rows = useVirtualizer({
    count: products.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_HEIGHT,
    overscan: 6,
  })
  const columns = useVirtualizer({
    count: stores.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => store,
    horizontal: true,
    overscan: 2,
  })
  const isAllTicked = useMemo(
    () =>
      products.length > 0 &&
      products.every((product) => stores.every((store) => isTicked(ticks, product, store))),
    [products, stores, ticks],
  )
  const drawn = columns.getVirtualItems()
  const shown = drawn.map(({ index }) => stores[index]!)
  const widths = { name, all, before: drawn[0]?.start ?? 0, store }

  if (products.length === 0) return <EmptyState title="No items match your filters" />
  return (
    <div
      ref={scroller}
      className={cn(WIDE_CARD, 'min-h-0 grow overflow-auto rounded-b-none border-b-0 [overflow-anchor:none]')}
    >
      <table
        className="block min-w-full"
        aria-rowcount={products.length + 1}
        style={{ width: name + all + columns.getTotalSize() }}
      >
        <thead className="sticky top-0 z-20 block bg-card">
          <tr className="flex h-16 border-b text-left text-muted-foreground text-xs">
            <th
              scope="col"
              className="sticky left-0 z-10 content-end bg-card px-3 pb-2 font-medium"
              style={{ width: name }}
            >
              Item
            </th>
            <th
              scope="col"
              hidden={!all}
              className="content-end px-3 pb-2 font-medium"
              style={{ width: all }}
            >
              <span className="flex items-center gap-2">
                <Checkbox
                  aria-label="Select all items for all branches"
                  checked={isAllTicked}
                  disabled={disabled}
                  onCheckedChange={(wanted) => onTick(products, stores, wanted === true)}
                />
                All
              </span>
            </th>
            <td aria-hidden style={{ width: widths.before }} />
            {shown.map((store) => (
              <th
                key={store.id}
                scope="col"
                className="flex flex-col justify-end px-3 pb-1 font-medium"
                style={{ width: widths.store }}
              >
                <span title={store.name} className="line-clamp-2 text-foreground">
                  {store.name}
                </span>
                <span className="flex gap-1">
                  {[true, false].map((wanted) => (
                    <button
                      key={String(wanted)}
                      type="button"
                      disabled={disabled}
                      aria-label={`${wanted ? 'all' : 'none'}: ${store.name}`}
                      className="touch-area focus-ring rounded-sm px-1 underline-offset-2 first:-ml-1 enabled:hover:underline disabled:opacity-50"
                      onClick={() => onTick(products, [store], wanted)}
                    >
                      {wanted ? 'all' : 'none'}
                    </button>
                  ))}
                </span>
              </th>
            ))}
          </tr>
        </thead>
        <tbody className="relative block" style={{ height: rows.getTotalSize() }}>
          {rows.getVirtualItems().map(({ index, start }) => (
            <MatrixRow
              key={products[index]!.id}
              index={index}
              top={start}
              product={products[index]!}
              stores={stores}
              shown={shown}
              widths={widths}
              ticks={ticks}
              onTick={onTick}
              disabled={disabled}
            />
          ))}
        </tbody>
      </table>
    </div>
  )
}
