import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useOpenAt } from '@/frame/place/usePlaceInAddress'
import { tabPath } from '@/frame/tabs/officePage'
import { count, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { SearchField } from '@/ui/dataTable/DataTableToolbar'
import {
  Table,
  TableBody,
  TableCell,
  TableFooter,
  TableHead,
  TableHeader,
  TableRow,
} from '@/ui/dataTable/Table'
import { Select } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { usePrinting } from '@/ui/usePrinting'
import { averageOf, type StoreSales, sumOf } from './companySales'

const RISKS = [
  { value: 'all', label: 'All risk bands' },
  { value: 'green', label: 'Green' },
  { value: 'amber', label: 'Amber' },
  { value: 'red', label: 'Red' },
  { value: 'unknown', label: 'Unknown' },
]

const ORDERS = {
  revenue: { label: 'Revenue (high → low)', compare: (one, other) => other.total - one.total },
  orders: { label: 'Orders (high → low)', compare: (one, other) => other.count - one.count },
  ticket: {
    label: 'Avg ticket (high → low)',
    compare: (one, other) => averageOf(other) - averageOf(one),
  },
  health: { label: 'Health (low → high)', compare: (one, other) => (one.health ?? 0) - (other.health ?? 0) },
  name: { label: 'Store name (A → Z)', compare: (one, other) => one.name.localeCompare(other.name) },
} satisfies Record<string, { label: string; compare: (one: StoreSales, other: StoreSales) => number }>

type Order = keyof typeof ORDERS

const SORTS = Object.entries(ORDERS).map(([value, { label }]) => ({ value: value as Order, label }))

const EVERYTHING = { search: '', risk: 'all', order: 'revenue' as Order }

export function rankStores(stores: readonly StoreSales[], { search, risk, order }: typeof EVERYTHING) {
  const words = search.trim().toLowerCase()
  return stores
    .filter(({ name, code }) => name.toLowerCase().includes(words) || code.toLowerCase().includes(words))
    .filter((store) => risk === 'all' || (store.risk || 'unknown') === risk)
    .sort(ORDERS[order].compare)
}

/** The shops beside each other, the best first. */
export function StoreLeague({ stores }: { stores: readonly StoreSales[] | undefined }) {
  const [view, setView] = useState(EVERYTHING)
  const isNarrowed = view.search !== '' || view.risk !== 'all' || view.order !== 'revenue'
  const shown = stores && rankStores(stores, view)
  return (
    <Section title="Store Performance League">
      <div className="mb-2 flex flex-wrap items-center gap-2 print:hidden">
        <div className="flex max-sm:w-full">
          <SearchField
            placeholder="Search store or code…"
            text={view.search}
            onType={(search) => setView({ ...view, search })}
          />
        </div>
        <Select
          aria-label="Risk"
          options={RISKS}
          value={view.risk}
          onValueChange={(risk) => setView({ ...view, risk })}
          className="h-control-sm w-40 max-sm:w-[calc(50%-0.25rem)]"
        />
        <Select
          aria-label="Sort"
          options={SORTS}
          value={view.order}
          onValueChange={(order) => setView({ ...view, order })}
          className="h-control-sm w-52 max-sm:w-[calc(50%-0.25rem)]"
        />
        {isNarrowed && (
          <Button variant="ghost" size="sm" onClick={() => setView(EVERYTHING)}>
            Clear
          </Button>
        )}
      </div>
      {!shown && <Skeleton className="h-40" />}
      {shown?.length === 0 && (
        <p className="border-t py-6 text-center text-muted-foreground">
          {stores?.length === 0 ? 'No store data available' : 'No stores match this filter'}
        </p>
      )}
      {shown && shown.length > 0 && <League stores={shown} />}
    </Section>
  )
}

/** A long list would keep what follows on the page from whoever looks at it on a phone. */
const SHOWN_AT_FIRST = 10

function League({ stores }: { stores: readonly StoreSales[] }) {
  const sold = sumOf(stores)
  const [isWhole, setIsWhole] = useState(false)
  const shown = usePrinting() || isWhole ? stores : stores.slice(0, SHOWN_AT_FIRST)
  return (
    <>
      <Table className="border-t">
        <TableHeader>
          <TableRow>
            <TableHead className="w-8 pl-0">#</TableHead>
            <TableHead>Store</TableHead>
            <TableHead numeric className="max-sm:pr-0">
              Revenue
            </TableHead>
            <TableHead numeric className="max-sm:hidden">
              Orders
            </TableHead>
            <TableHead numeric className="max-sm:hidden">
              Avg Ticket
            </TableHead>
            <TableHead className="max-md:hidden">Health</TableHead>
            <TableHead className="pr-0 max-sm:hidden">Risk</TableHead>
          </TableRow>
        </TableHeader>
        <TableBody>
          {shown.map((store, place) => (
            <StoreRow key={store.id} store={store} place={place + 1} />
          ))}
        </TableBody>
        <TableFooter className="border-foreground/60">
          <TableRow>
            <TableCell className="pl-0" colSpan={2}>
              Totals ({stores.length})
            </TableCell>
            <TableCell numeric className="max-sm:pr-0">
              {money(sold.total)}
            </TableCell>
            <TableCell numeric className="max-sm:hidden">
              {count(sold.count)}
            </TableCell>
            <TableCell numeric className="max-sm:hidden">
              {money(averageOf(sold))}
            </TableCell>
            <TableCell className="max-md:hidden" />
            <TableCell className="max-sm:hidden" />
          </TableRow>
        </TableFooter>
      </Table>
      {shown.length < stores.length && (
        <Button variant="outline" size="sm" className="mt-2 print:hidden" onClick={() => setIsWhole(true)}>
          Show all {stores.length} stores
        </Button>
      )}
    </>
  )
}

const BANDS: Record<string, { label: string; needs?: 'soon' | 'now' }> = {
  green: { label: 'Green' },
  amber: { label: 'Amber', needs: 'soon' },
  red: { label: 'Red', needs: 'now' },
}

function Risk({ band }: { band: string | null }) {
  const { label, needs } = BANDS[band ?? ''] ?? { label: band || 'Unknown' }
  return <State needs={needs}>{label}</State>
}

function StoreRow({ store, place }: { store: StoreSales; place: number }) {
  const { tenantId, tenantName } = usePortalContext().context
  const openAt = useOpenAt()
  const { id, name, code, total, health, risk } = store
  return (
    <TableRow className="relative border-hairline">
      <TableCell className="pl-0 text-muted-foreground tabular-nums">{place}</TableCell>
      <TableCell className="w-full max-w-0">
        {/* All of the row leads to the store's own day. */}
        <button
          type="button"
          className="block max-w-full truncate text-left font-medium underline-offset-4 after:absolute after:inset-0 hover:underline focus-visible:after:outline-2 focus-visible:after:outline-ring focus-visible:outline-none"
          onClick={() =>
            openAt(tabPath('overview'), {
              type: 'branch',
              tenantId,
              tenantName,
              branchId: id,
              branchName: name,
            })
          }
        >
          {name}
        </button>
        <p className="text-muted-foreground text-xs tabular-nums sm:truncate">
          {code}
          <span className="sm:hidden">
            {' '}
            · {count(store.count)} × {money(averageOf(store))}
          </span>
          {BANDS[risk ?? '']?.needs && (
            <span className="sm:hidden">
              {' · '}
              <Risk band={risk} />
            </span>
          )}
        </p>
      </TableCell>
      <TableCell numeric className="font-medium max-sm:pr-0">
        {money(total)}
      </TableCell>
      <TableCell numeric className="max-sm:hidden">
        {count(store.count)}
      </TableCell>
      <TableCell numeric className="max-sm:hidden">
        {money(averageOf(store))}
      </TableCell>
      <TableCell className="max-md:hidden">
        <Health score={health} />
      </TableCell>
      <TableCell className="pr-0 max-sm:hidden">
        <Risk band={risk} />
      </TableCell>
    </TableRow>
  )
}

function Health({ score }: { score: number | null }) {
  // What nobody has measured says so as its risk.
  const measured = score ?? 0
  return (
    <span className="flex items-center gap-2 tabular-nums">
      <span aria-hidden className="h-1.5 w-20 bg-foreground/12">
        <span className="block h-full bg-drawn" style={{ width: `${measured}%` }} />
      </span>
      {Math.round(measured)}%
    </span>
  )
}
