import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { ExportButtons } from '@/ui/dataTable/ExportButtons'
import { saveList } from '@/ui/dataTable/saveList'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import {
  autoLink,
  type LinkResult,
  linkByHand,
  linkReport,
  readBranchProducts,
  type Unmatched,
  withLink,
} from './productLinks'
import type { Store, StorePlace } from './webStore'

interface StoreProductsProps {
  place: StorePlace
  store: Store | null
  /** Held by the page: it outlives a look at another tab. */
  result: LinkResult | null
  onResult: (result: LinkResult | null) => void
}

export function StoreProducts({ store, ...props }: StoreProductsProps) {
  return (
    <Section
      title="Auto-link products"
      note={
        store ? (
          <span className="block max-w-3xl">
            Match WooCommerce products to Tillora products automatically. We match on <b>SKU</b> first, then
            on <b>product name</b> (case-insensitive). Existing manual links are preserved. Once linked,
            incoming online orders resolve to the correct Tillora product for the kitchen, stock deduction and
            reporting.
          </span>
        ) : (
          'Save the store first to enable product linking.'
        )
      }
    >
      {store && <AutoLink store={store} {...props} />}
    </Section>
  )
}

function AutoLink({ place, store, result, onResult }: StoreProductsProps & { store: Store }) {
  const client = useQueryClient()
  const run = useSave((dryRun: boolean) => autoLink(place, dryRun), {
    success: ({ summary, dryRun }) =>
      dryRun
        ? `Preview: ${summary.matched} would link, ${summary.unmatched} unmatched`
        : `Linked ${summary.matched} products (${summary.unmatched} unmatched)`,
    refresh: ['woocommerce_product_links'],
    onSaved: onResult,
  })
  function start(dryRun: boolean) {
    void client.invalidateQueries({ queryKey: ['branch_products', place.branchId, 'links'] })
    onResult(null)
    run.mutate(dryRun)
  }
  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="flex flex-wrap gap-2">
        <Button disabled={run.isPending} onClick={() => start(false)}>
          {run.isPending && !run.variables ? 'Linking…' : 'Run auto-link'}
        </Button>
        <Button variant="outline" disabled={run.isPending} onClick={() => start(true)}>
          {run.isPending && run.variables ? 'Looking…' : 'Preview only (dry run)'}
        </Button>
        {result && (
          <ExportButtons
            onExport={(format) => {
              const name = `woocommerce-link-report-${new Date().toISOString().slice(0, 10)}.csv`
              return saveList({ name, csv: linkReport(result) }, format)
            }}
          >
            Export CSV report
          </ExportButtons>
        )}
      </div>
      {result && <Result place={place} store={store} result={result} onResult={onResult} />}
    </div>
  )
}

type Matched = LinkResult['matched'][number]

const withIds = <Found extends { wcId: number }>(rows: readonly Found[]) =>
  rows.map((row) => ({ ...row, id: String(row.wcId) }))

const skuLine = (sku: string | null) => (sku ? `SKU: ${sku}` : null)

const MATCHED: readonly DataColumn<Matched & { id: string }>[] = [
  { key: 'wcName', header: 'In the store', searchable: true },
  { key: 'wcSku', header: 'SKU', width: 160, searchable: true, hideOnPhone: true },
  { key: 'posName', header: 'In Tillora', searchable: true },
  { key: 'via', header: 'Matched', width: 120, hideOnPhone: true, cell: ({ via }) => `via ${via}` },
]

function Result({
  place,
  store,
  result,
  onResult,
}: Omit<StoreProductsProps, 'result' | 'store'> & { store: Store; result: LinkResult }) {
  const { summary, matched, unmatched, dryRun } = result
  const linked = dryRun ? 'Would link' : 'Linked'
  const { data: products = [] } = useQuery({
    queryKey: ['branch_products', place.branchId, 'links'],
    queryFn: () => readBranchProducts(place.branchId),
  })
  const options = useMemo(
    () => products.map(({ id, name, sku }) => ({ value: id, label: sku ? `${name} — ${sku}` : name })),
    [products],
  )
  const [picks, setPicks] = useState<Record<number, string>>({})
  const nameOf = (id: string | undefined) => products.find((product) => product.id === id)?.name ?? 'product'
  const link = useSave((row: Unmatched) => linkByHand(place, store, row, picks[row.wcId]!), {
    success: (_, row) => `Linked "${row.wcName}" → ${nameOf(picks[row.wcId])}`,
    refresh: ['woocommerce_product_links'],
    onSaved: (_, row) => onResult(withLink(result, row, nameOf(picks[row.wcId]))),
  })
  const { mutate, isPending, variables } = link
  const columns = useMemo(
    (): DataColumn<Unmatched & { id: string }>[] => [
      {
        key: 'wcName',
        header: 'In the store',
        searchable: ({ wcName, wcSku }) => `${wcName} ${wcSku ?? ''}`,
        cell: ({ wcName, wcSku, wcId }) => (
          <>
            {wcName}{' '}
            <span className="text-muted-foreground text-xs">
              {[skuLine(wcSku), `wc #${wcId}`].filter(Boolean).join(' · ')}
            </span>
          </>
        ),
      },
      {
        key: 'product',
        header: 'In Tillora',
        sortable: false,
        csv: false,
        cell: ({ wcId, wcName }) => (
          <SearchSelect
            aria-label={`Product for ${wcName}`}
            options={options}
            value={picks[wcId]}
            onValueChange={(id) => setPicks((all) => ({ ...all, [wcId]: id }))}
            className="h-control-sm max-w-80"
            placeholder="Search Tillora products…"
          />
        ),
      },
      {
        key: 'link',
        header: 'Link',
        width: 90,
        sortable: false,
        csv: false,
        cell: (row) => (
          <Button
            size="sm"
            variant="outline"
            aria-label={`Link ${row.wcName}`}
            disabled={!picks[row.wcId] || isPending}
            onClick={() => mutate(row)}
          >
            {isPending && variables?.wcId === row.wcId ? 'Linking…' : 'Link'}
          </Button>
        ),
      },
    ],
    [options, picks, mutate, isPending, variables],
  )
  const unmatchedRows = useMemo(() => withIds(unmatched), [unmatched])
  const matchedRows = useMemo(() => withIds(matched), [matched])
  return (
    <>
      <StatRow>
        <StatCard
          label="WooCommerce SKUs"
          value={count(summary.wcLinkableTotal)}
          sub={
            summary.variationsExpanded > 0
              ? `${summary.simpleCount} simple + ${summary.variationsExpanded} variations (from ${summary.variableParents} variable parents, not linkable directly)`
              : `of ${count(summary.wcTotal)} products`
          }
        />
        <StatCard label="Tillora (branch)" value={count(summary.posTotal)} sub="Products on sale" />
        <StatCard label={linked} value={count(summary.matched)} sub="By SKU or name" />
        <StatCard label="Unmatched" value={count(summary.unmatched)} sub="Link them by hand" />
        <StatCard label="Already linked" value={count(summary.alreadyLinked)} sub="Kept as they are" />
      </StatRow>
      {unmatched.length > 0 && (
        <Section
          title={`Unmatched — no Tillora product with matching SKU or name (${count(unmatched.length)})`}
          note={
            <>
              Pick a Tillora product from the dropdown and click <b>Link</b>. Tip: giving the WooCommerce
              product the same SKU as its Tillora counterpart lets future auto-link runs match it
              automatically.
            </>
          }
        >
          <DataTable
            label="Unmatched"
            name="unmatched"
            rows={unmatchedRows}
            columns={columns}
            defaultSort={{ key: 'wcName', direction: 'asc' }}
          />
        </Section>
      )}
      {matched.length > 0 && (
        <Section title={`${linked} (${count(matched.length)})`}>
          <DataTable label={linked} name="matched" rows={matchedRows} columns={MATCHED} />
        </Section>
      )}
    </>
  )
}
