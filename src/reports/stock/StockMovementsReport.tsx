/*
 * Shows what came in and went out of one store's stock, either since its last stock take or over
 * the last 7, 30 or 90 days. The outer component first finds out whether there is a stock take, as
 * the choice of period depends on it. `Movements` then derives the period from the address and
 * picks the matching report, caption, options and explanation. The rows that come back also feed
 * the sums above the table.
 */
import { useQuery } from '@tanstack/react-query'
import { Store } from 'lucide-react'
import { ReportLoading } from '@/frame/output/ReportLoading'
import { count, dateTime, day } from '@/shared/officeText'
import { addDays, sastDateString } from '@/shared/tradingDay'
import { Select } from '@/ui/fields/Select'
import { EmptyState } from '@/ui/page/EmptyState'
import { FactRow } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { useAddress } from '@/ui/useAddress'
import type { ReportPlace } from '../center/catalogue'
import { askReport } from '../report/askReport'
import { ReportScreen } from '../report/ReportScreen'
import type { ReportReply } from '../report/report'
import { MOVEMENTS_SINCE_COUNT, type MovedProduct, STOCK_MOVEMENTS } from './stockMovements'

interface PostedCount {
  id: string
  number: string | null
  at: string
}

const SINCE_COUNT = 'count'
const USUAL_DAYS = '30'
/**
 * Kept as text because they are compared with the address and used as values of the select. They
 * become numbers where they are reckoned with or sent.
 */
const DAYS = ['7', USUAL_DAYS, '90']

export default function StockMovementsReport({ customerId, branchId }: ReportPlace) {
  // Stands above the early returns, since React needs the same hooks in the same order on each
  // render. `enabled` keeps it from asking before a store is chosen.
  const { data, error, refetch } = useQuery({
    queryKey: ['reports', 'last-count', customerId, branchId],
    async queryFn() {
      // The scope has to name a period, so today stands at both ends.
      const today = sastDateString()
      const scope = { customerId, branchId, from: today, to: today }
      return (await askReport('last-count', scope, {})) as ReportReply<PostedCount>
    },
    enabled: branchId !== '',
  })
  // Has to be tested before `data`: without a store the query never runs, and the loading sign
  // would stay for good.
  if (!branchId) return <EmptyState icon={Store} title="Select a store to view stock movements." />
  if (error) return <LoadError what="The last stock take" error={error} onRetry={refetch} />
  if (!data) return <ReportLoading />
  // A store without a posted stock take has an empty reply, so `lastCount` is then undefined. That
  // is a normal case and not an error.
  return <Movements customerId={customerId} branchId={branchId} lastCount={data.rows[0]} />
}

interface MovementsProps {
  customerId: string
  branchId: string
  lastCount: PostedCount | undefined
}

function Movements({ customerId, branchId, lastCount }: MovementsProps) {
  const [params, change] = useAddress()
  const asked = params.get('since') ?? SINCE_COUNT
  // Null stands for "since the last stock take". With a stock take, "90" gives "90", while "count"
  // or an unknown word gives null; without one, the latter two give "30". So null never occurs
  // without a stock take.
  const days = DAYS.includes(asked) ? asked : lastCount ? null : USUAL_DAYS
  // Today counts as one of the days, hence the 1: for 7 days it goes back 6. While `days` is null
  // this date means nothing, and the texts for a stock take don't use it.
  const from = addDays(sastDateString(), 1 - Number(days))

  // Writes the choice to the address and keeps no second copy in state; the period is worked out
  // from there on the next render.
  const choose = (since: string) => change((now) => now.set('since', since))
  // Naming `lastCount` here lets TypeScript know that it is there wherever `isSinceCount` holds,
  // as in `lastCount.id` below.
  const isSinceCount = lastCount && !days
  const since = isSinceCount
    ? `since stock take ${lastCount.number ?? ''} • ${dateTime(lastCount.at)}`
    : `${day(from)} to today`
  return (
    <ReportScreen
      report={{
        ...(isSinceCount ? MOVEMENTS_SINCE_COUNT : STOCK_MOVEMENTS),
        caption: (rows) => `Movement Detail (${count(rows.length)}) • ${since}`,
      }}
      customerId={customerId}
      branchId={branchId}
      options={isSinceCount ? { count: lastCount.id } : { days: Number(days) }}
      controls={
        <Select
          aria-label="Period"
          className="w-56"
          options={[
            { value: SINCE_COUNT, label: 'Since last stock take', disabled: !lastCount },
            ...DAYS.map((value) => ({ value, label: `Last ${value} days` })),
          ]}
          value={days ?? SINCE_COUNT}
          onValueChange={choose}
        />
      }
    >
      {(rows) => (
        <>
          <p className="max-w-prose text-muted-foreground">
            {isSinceCount
              ? `Movements since stock take ${lastCount.number ?? ''} was posted on ${dateTime(lastCount.at)}. The counted quantity is the starting point — only sales, receipts, wastage and transfers after that are shown.`
              : `Movements from ${day(from)} to today. This is a period total, not a balance: “Stock In” includes goods received, transfers in and what stock takes found, “Stock Out” includes items sold (including recipe ingredients used), wastage, transfers out and what stock takes missed.${lastCount ? ' Switch to “Since last stock take” to see only what moved after your last count.' : ''}`}{' '}
            Opening = on-hand now minus the net movement over the period, so Opening + In − Out = Closing / On
            hand.
          </p>
          <Sums rows={rows} />
        </>
      )}
    </ReportScreen>
  )
}

function Sums({ rows }: { rows: readonly MovedProduct[] }) {
  // Adds up the plain number first and formats the sum last. An empty list gives 0.
  const sum = (of: (row: MovedProduct) => number) => count(rows.reduce((all, row) => all + of(row), 0))
  return (
    <FactRow
      facts={[
        { label: 'Total Stock In', value: sum(({ came }) => came) },
        { label: 'Total Stock Out', value: sum(({ went }) => went) },
        { label: 'Products with Movement', value: count(rows.length) },
      ]}
    />
  )
}
