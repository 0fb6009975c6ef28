import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { Printer, RefreshCw } from 'lucide-react'
import { useMemo, useState } from 'react'
import { PeriodDay } from '@/frame/output/PeriodDay'
import { money } from '@/shared/officeText'
import { printHtmlInHiddenFrame } from '@/shared/printPage'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FactRow } from '@/ui/page/Facts'
import {
  AGE_BUCKETS,
  type AgeBucket,
  type AgingClientTotals,
  agingCsv,
  agingReport,
  fetchArAging,
  groupAgingByClient,
  sumAgingBuckets,
} from './ageing'
import { buildReportHtml } from './reportHtml'

interface AgedReceivablesViewProps {
  tenantId: string
  branchId?: string
  /** Stands on the paper. */
  organisation?: string
  /** Makes each amount lead to what it is made of. */
  onDrill?: (clientId: string, bucket: AgeBucket, asOf: string) => void
}

type Row = AgingClientTotals & { id: string }

const FIGURES = [...AGE_BUCKETS, { key: 'total', label: 'Total', column: 'Total' }] as const

/** Only what is long overdue needs somebody. */
const URGENCY: Partial<Record<string, string>> = { days90: 'text-warning', days120: 'text-destructive' }

function columnsFor(asOf: string, onDrill: AgedReceivablesViewProps['onDrill']): DataColumn<Row>[] {
  return [
    { key: 'customer_name', header: 'Client', searchable: true, footer: () => 'TOTAL' },
    ...AGE_BUCKETS.map(
      ({ key, column }): DataColumn<Row> => ({
        key,
        header: column,
        width: 120,
        numeric: true,
        hideOnPhone: 'entirely',
        cell: (row) => {
          const amount = row[key] === 0 ? '—' : money(row[key])
          if (!onDrill) return amount
          return (
            <button
              type="button"
              className="focus-ring rounded-sm underline-offset-4 hover:underline"
              onClick={() => onDrill(row.customer_id, key, asOf)}
            >
              {amount}
            </button>
          )
        },
        footer: (rows) => money(rows.reduce((sum, row) => sum + row[key], 0)),
      }),
    ),
    {
      key: 'total',
      header: 'Total',
      width: 130,
      numeric: true,
      cell: ({ total }) => <b className="font-semibold">{money(total)}</b>,
      footer: (rows) => money(rows.reduce((sum, { total }) => sum + total, 0)),
    },
  ]
}

/** Who owes how much, and for how long, as at any day. */
export function AgedReceivablesView({ tenantId, branchId, organisation, onDrill }: AgedReceivablesViewProps) {
  const [asOf, setAsOf] = useState(() => sastDateString())
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: ['sales_invoices', 'ageing', tenantId, branchId, asOf],
    queryFn: () => fetchArAging(tenantId, { branchId, asOf }),
    placeholderData: keepPreviousData,
  })
  const clients = useMemo(
    () => data && groupAgingByClient(data).map((client): Row => ({ ...client, id: client.customer_id })),
    [data],
  )
  const sums = useMemo(() => sumAgingBuckets(data ?? []), [data])
  const columns = useMemo(() => columnsFor(asOf, onDrill), [asOf, onDrill])

  return (
    <div className="grid grid-cols-1 gap-4">
      <FactRow
        facts={FIGURES.map(({ key, label }) => ({
          label,
          value: (
            <b className={cn('font-semibold', sums[key] > 0 && URGENCY[key])}>{money(data && sums[key])}</b>
          ),
        }))}
      />
      <DataTable
        label="Aged Receivables by Client"
        named
        name="ageing"
        rows={clients}
        error={error}
        onRetry={refetch}
        columns={columns}
        empty={{ title: 'No outstanding balances' }}
        file={() => ({ name: `aged-receivables-${asOf}.csv`, csv: agingCsv(clients ?? [], sums) })}
        toolbar={
          <>
            <PeriodDay label="As at" value={asOf} onChange={setAsOf} />
            <Button size="sm" variant="outline" disabled={isFetching} onClick={() => void refetch()}>
              <RefreshCw className={cn(isFetching && 'animate-spin')} />
              Refresh
            </Button>
            <Button
              size="sm"
              variant="outline"
              disabled={!clients?.length || isFetching}
              onClick={() =>
                printHtmlInHiddenFrame(
                  buildReportHtml(agingReport(clients ?? [], sums, { asOf, organisation })),
                )
              }
            >
              <Printer />
              Print A4
            </Button>
          </>
        }
      />
    </div>
  )
}
