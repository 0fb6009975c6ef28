/*
 * Shows and edits how each branch lists one product, twenty branches to a page. The saved listings
 * come from a query; edits lie over them in a map by branch id, filled both by single rows and by
 * the bulk buttons. The map covers all pages, so one save writes edits made on any of them. A
 * reset concerns one branch and goes to the backend separately, after a question. Rows and buttons
 * are locked while a save or a reset is under way.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useEffect, useState } from 'react'
import { PRODUCT_QUERIES, type ProductListRow } from '@/catalogue/products/products'
import { counted } from '@/shared/counted'
import { money } from '@/shared/officeText'
import { resolveRetailPrice } from '@/shared/prices'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { confirm } from '@/ui/layers/confirm'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import { BulkChanges } from './BulkChanges'
import { StoreListingRow } from './StoreListingRow'
import {
  changeAt,
  type Listing,
  listingsQuery,
  NO_CHANGES,
  resetListing,
  saveListings,
  standing,
} from './storeListings'
import { UnsavedBar } from './UnsavedBar'

const STORES_PER_PAGE = 20

export interface ListedStore {
  id: string
  name: string
  code: string | null
}

interface StoreListingsProps {
  product: ProductListRow
  stores: readonly ListedStore[]
  onDirty: (isDirty: boolean) => void
}

/** What each branch does with one product. */
export function ListingsOfProduct({ product, stores, onDirty }: StoreListingsProps) {
  const { data: listings, error, refetch } = useQuery(listingsQuery(product.id))
  // Holds only branches with edits, on whatever page they stand. Turning the page leaves it as it
  // is.
  const [changes, setChanges] = useState(NO_CHANGES)
  const [page, setPage] = useState(0)
  const isDirty = changes.size > 0
  useLeaveGuard(isDirty)
  useEffect(() => {
    onDirty(isDirty)
    // Tells the parent that nothing is unsaved any more once this product's table is gone.
    return () => onDirty(false)
  }, [isDirty, onDirty])
  const saving = useSave(() => saveListings(product, changes), {
    success: (saved) => `Saved ${counted(saved, 'branch update')}`,
    failure: 'Save failed',
    refresh: PRODUCT_QUERIES,
    async onSaved() {
      // Reading again comes first, so that the rows pass from the edits straight to the saved
      // values. Emptying the map earlier would show the old ones in between.
      await refetch()
      setChanges(NO_CHANGES)
    },
  })
  const resetting = useSave(({ id }: ListedStore) => resetListing(product.id, id), {
    success: 'Reset to default',
    failure: 'Reset failed',
    refresh: PRODUCT_QUERIES,
    // Edits of the branch that was reset go as well; left in the map, they would still lie over
    // its default and be written by the next save. Other branches keep theirs.
    onSaved: (_, { id }) => drop(id),
  })

  // With listings from an earlier read, an error leaves the table and its edits standing.
  if (error && !listings) {
    return <LoadError what="What the branches list" error={error} onRetry={refetch} />
  }
  if (!listings) return <Skeleton className="h-96" aria-label="Loading…" />

  // The state without edits. A branch that has no saved listing goes through the same function,
  // which gets undefined for it.
  const storedAt = (branchId: string) => standing(product, listings.get(branchId))
  // Edited fields win over saved ones, and the rest shows through: an edit of the price alone
  // leaves availability as it was saved.
  const shownAt = (branchId: string): Listing => ({ ...storedAt(branchId), ...changes.get(branchId) })
  // Works on the newest map and not on the one of this drawing, so changes in quick succession add
  // up.
  const change = (branchIds: readonly string[], wanted: Partial<Listing>) =>
    setChanges((now) => changeAt(now, branchIds, wanted, storedAt))
  const drop = (branchId: string) =>
    setChanges((now) => new Map([...now].filter(([changedId]) => changedId !== branchId)))

  async function reset(store: ListedStore) {
    // Without a saved listing there is nothing to take back at the backend, so only the unsaved
    // edit is dropped, with no question asked. With one, the product leaves that branch's tills,
    // which needs consent.
    if (!listings?.has(store.id)) return drop(store.id)
    const isAgreed = await confirm({
      title: `Take ${product.name} off the tills of ${store.name}?`,
      consequence:
        'They no longer sell it. The price and the button that this branch has of its own are forgotten.',
      action: 'Reset to default',
      destructive: true,
    })
    if (isAgreed) resetting.mutate(store)
  }

  // At least one page, so that an empty list reads "Page 1 of 1" and not "of 0".
  const pages = Math.max(1, Math.ceil(stores.length / STORES_PER_PAGE))
  // Pages count from 0 here and from 1 on the screen. With 45 stores there are three pages, and
  // the last, page 2, takes places 40 to 44.
  const visible = stores.slice(page * STORES_PER_PAGE, (page + 1) * STORES_PER_PAGE)
  const isBusy = saving.isPending || resetting.isPending
  return (
    <section className="grid min-w-0 grid-cols-1 content-start gap-3 max-sm:pb-14">
      <div className="flex flex-wrap items-baseline gap-x-3">
        <h2 className="font-semibold">{product.name}</h2>
        <p className="text-muted-foreground">Default price: {money(resolveRetailPrice(product))}</p>
      </div>
      <BulkChanges
        product={product}
        stores={stores}
        visible={visible.map(({ id }) => id)}
        shownAt={shownAt}
        onChange={change}
        disabled={isBusy}
      />
      <Table className="max-sm:min-w-[46rem]">
        <TableHeader>
          <TableRow>
            <TableHead>Branch</TableHead>
            <TableHead>Available</TableHead>
            <TableHead>Price</TableHead>
            <TableHead>Color</TableHead>
            <TableHead title="Only on tills that scroll through all products">Size</TableHead>
            <TableHead>Status</TableHead>
            <TableHead>
              <span className="sr-only">Reset</span>
            </TableHead>
          </TableRow>
        </TableHeader>
        <TableBody>
          {visible.map((store) => (
            <StoreListingRow
              key={store.id}
              product={product}
              store={store}
              listing={shownAt(store.id)}
              isListed={listings.has(store.id)}
              isChanged={changes.has(store.id)}
              disabled={isBusy}
              onChange={(wanted) => change([store.id], wanted)}
              onReset={() => void reset(store)}
            />
          ))}
        </TableBody>
      </Table>
      <nav aria-label="Branches" className="flex items-center justify-end gap-2">
        <Button
          variant="ghost"
          size="icon"
          aria-label="Previous page"
          disabled={page === 0}
          onClick={() => setPage(page - 1)}
        >
          <ChevronLeft />
        </Button>
        <span className="tabular-nums">
          Page {page + 1} of {pages}
        </span>
        <Button
          variant="ghost"
          size="icon"
          aria-label="Next page"
          disabled={page + 1 >= pages}
          onClick={() => setPage(page + 1)}
        >
          <ChevronRight />
        </Button>
      </nav>
      <UnsavedBar
        changes={changes.size}
        saveLabel={`Save (${changes.size})`}
        isSaving={saving.isPending}
        onDiscard={() => setChanges(NO_CHANGES)}
        onSave={() => saving.mutate()}
      />
    </section>
  )
}
