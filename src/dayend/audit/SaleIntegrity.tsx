import { useQuery } from '@tanstack/react-query'
import { CircleCheck, History, ListX, RefreshCw, Store, TriangleAlert } from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { count, dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { ExportButtons } from '@/ui/dataTable/ExportButtons'
import { saveList } from '@/ui/dataTable/saveList'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { BALANCES } from './balances'
import { ForBookkeepers } from './ForBookkeepers'
import {
  NoLocalLinesError,
  readSalesWithoutLines,
  reattachLines,
  reclassifyAsHdc,
  type SaleWithoutLines,
  saleIntegrityCsv,
} from './saleLines'

/** Of each kind. The file has them all. */
const SHOWN = 100

export default function SaleIntegrityPage() {
  const { branchId, branchName } = usePortalContext().context
  if (!branchId) {
    return (
      <NoticeCard
        icon={Store}
        title="Sale Integrity Repair"
        text="Select a branch in the portal switcher first."
      />
    )
  }
  return (
    <ForBookkeepers>
      <SalesWithoutLines branchId={branchId} branchName={branchName ?? branchId} />
    </ForBookkeepers>
  )
}

/** Completed sales whose goods the backend doesn't know. */
function SalesWithoutLines({ branchId, branchName }: { branchId: string; branchName: string }) {
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: [BALANCES, branchId, 'without lines'],
    queryFn: () => readSalesWithoutLines(branchId),
  })
  const captured = data?.filter((sale) => sale.is_historical_capture) ?? []
  const orphans = data?.filter((sale) => !sale.is_historical_capture) ?? []
  return (
    <>
      <PageHeader
        title="Sale Integrity Repair"
        subtitle={
          <>
            Completed sales with zero <code>sale_items</code> rows for {branchName}.
          </>
        }
        actions={
          <>
            <Button variant="outline" disabled={isFetching} onClick={() => void refetch()}>
              <RefreshCw className={isFetching ? 'animate-spin' : undefined} />
              Reload
            </Button>
            <ExportButtons
              disabled={!data?.length}
              onExport={(format) => {
                const name = `sale-integrity-${new Date().toISOString().slice(0, 10)}.csv`
                return saveList({ name, csv: saleIntegrityCsv(data!) }, format)
              }}
            >
              CSV
            </ExportButtons>
          </>
        }
      />
      {error && !data && <LoadError what="The sales" error={error} onRetry={refetch} />}
      {!data && !error && <Skeleton className="h-60" />}
      {data && (
        <div className="grid gap-4">
          <StatRow>
            <StatCard
              label="Total sales with no items"
              value={count(data.length)}
              sub="Of the last 12 months"
              icon={ListX}
            />
            <StatCard
              label="Historical Day Capture (expected)"
              value={count(captured.length)}
              sub={sum(captured)}
              icon={History}
              color="info"
            />
            <StatCard
              label="Offline orphans (needs attention)"
              value={count(orphans.length)}
              sub={sum(orphans)}
              icon={orphans.length > 0 ? TriangleAlert : CircleCheck}
              color={orphans.length > 0 ? 'destructive' : 'success'}
            />
          </StatRow>
          <Section
            title={`Offline orphans (${count(orphans.length)})`}
            note="Their items never reached the backend. The terminal where a sale was rung up may still have them."
          >
            {orphans.length > 0 ? (
              <Sales sales={orphans} repairable />
            ) : (
              <p className="text-muted-foreground">
                No offline orphans on this branch — everything is clean.
              </p>
            )}
          </Section>
          {captured.length > 0 && (
            <Section
              title={`Historical Day Capture (${count(captured.length)}) — no action needed`}
              note="These sales are totals-only records booked through the Historical Day Capture wizard. They intentionally have no line items and should not be repaired."
            >
              <Sales sales={captured} />
            </Section>
          )}
        </div>
      )}
    </>
  )
}

const sum = (sales: readonly SaleWithoutLines[]) =>
  money(sales.reduce((total, { total_amount }) => total + total_amount, 0))

function Sales({ sales, repairable }: { sales: readonly SaleWithoutLines[]; repairable?: boolean }) {
  return (
    <>
      <Table>
        <TableHeader>
          <TableRow>
            <TableHead className="pl-0">Order #</TableHead>
            <TableHead numeric>Amount</TableHead>
            {repairable && <TableHead className="max-sm:hidden">Payment</TableHead>}
            <TableHead className="max-sm:hidden">Date</TableHead>
            {repairable && <TableHead className="max-lg:hidden">Client Ref</TableHead>}
            {repairable && <TableHead className="pr-0">Repair</TableHead>}
          </TableRow>
        </TableHeader>
        <TableBody>
          {sales.slice(0, SHOWN).map((sale) => (
            <TableRow key={sale.id}>
              <TableCell className="pl-0">
                <span className="whitespace-nowrap">{sale.order_number ?? sale.id.slice(0, 8)}</span>
                <span className="block text-muted-foreground text-xs sm:hidden">
                  {dateTime(sale.created_at)} · {sale.payment_method ?? '—'}
                </span>
                {sale.is_adjusted && (
                  <span className="block text-muted-foreground text-xs">has an adjustment line</span>
                )}
              </TableCell>
              <TableCell numeric>{money(sale.total_amount)}</TableCell>
              {repairable && (
                <TableCell className="max-sm:hidden">
                  {sale.payment_method ? <State>{sale.payment_method}</State> : '—'}
                </TableCell>
              )}
              <TableCell className="whitespace-nowrap max-sm:hidden">{dateTime(sale.created_at)}</TableCell>
              {repairable && (
                <TableCell className="w-full max-w-0 truncate text-muted-foreground max-lg:hidden">
                  {sale.client_sale_id ?? '—'}
                </TableCell>
              )}
              {repairable && (
                <TableCell className="pr-0">
                  <Repair sale={sale} />
                </TableCell>
              )}
            </TableRow>
          ))}
        </TableBody>
      </Table>
      {sales.length > SHOWN && (
        <p className="pt-2 text-muted-foreground text-xs">
          Showing {SHOWN} of {count(sales.length)} — download the CSV to see them all.
        </p>
      )}
    </>
  )
}

function Repair({ sale }: { sale: SaleWithoutLines }) {
  const name = sale.order_number ?? 'this sale'
  const reattach = useSave(() => reattachLines(sale), {
    success: (lines) => ({
      title: 'Repaired',
      description: `Re-attached ${count(lines)} line item(s) for ${name}.`,
    }),
    failure: 'Reattach failed',
    refresh: [BALANCES],
    onFailed(error) {
      if (!(error instanceof NoLocalLinesError)) return false
      notify.error('Nothing to reattach here', { description: error.message })
      return true
    },
  })
  const reclassify = useSave(() => reclassifyAsHdc(sale), {
    success: { title: 'Reclassified', description: `${name} is now marked HDC.` },
    failure: 'Reclassify failed',
    refresh: [BALANCES],
  })
  const isBusy = reattach.isPending || reclassify.isPending
  return (
    <div className="flex gap-2 max-sm:flex-wrap">
      <Button size="sm" variant="outline" disabled={isBusy} onClick={() => reattach.mutate()}>
        <span>
          Reattach<span className="max-sm:sr-only"> from this terminal</span>
        </span>
      </Button>
      <Button
        size="sm"
        variant="ghost"
        disabled={isBusy}
        onClick={async () => {
          const agreed = await confirm({
            title: `Reclassify ${name} as Historical Day Capture?`,
            consequence: 'This marks the sale as totals-only. It cannot be undone from the UI.',
            action: 'Reclassify',
            destructive: true,
          })
          if (agreed) reclassify.mutate()
        }}
      >
        Mark as HDC
      </Button>
    </div>
  )
}
