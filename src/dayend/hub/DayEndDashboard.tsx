import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { formatDistanceToNow } from 'date-fns'
import { CloudDownload, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { counted } from '@/shared/counted'
import { failureText } from '@/shared/failures/failures'
import type { TradingDate } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { State } from '@/ui/figures/State'
import { useCard } from '@/ui/ground'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { DayEndRow } from './DayEndRow'
import {
  type BranchDays,
  closingMoment,
  dayLabel,
  isMissing,
  pullDayEnds,
  readDayEnds,
  readDayEndsOnDevice,
  syncDayEnds,
} from './dayEnds'
import type { AskManager } from './manageDayEnd'

const WINDOWS = [7, 14, 30].map((days) => ({ value: days, label: `${days}d` }))
const PAGE_SIZES = [5, 10, 20, 50].map((size) => ({ value: size, label: String(size) }))

export interface DayEndDashboardProps {
  /** Without one all branches of the company are shown where the user works. */
  branchId?: string
  tenantId?: string
  /** Reads what this device knows: a till shows it without a line too. */
  onDevice?: boolean
  lookbackDays?: number
  compact?: boolean
  /** Opens the day end of a day. Nothing where there is no way to it. */
  onRun?: (branch: BranchDays, date: TradingDate) => void
  askManager?: AskManager
  /** Leads from the name of a branch to its own page. */
  onOpenBranch?: (branch: BranchDays) => void
}

/** Which days are closed and which are missing, and what to do about it. */
export function DayEndDashboard(props: DayEndDashboardProps) {
  const { branchId, tenantId, onDevice = false, lookbackDays = 14, compact = false } = props
  const [days, setDays] = useChoice('tq.dayEndDash.days', WINDOWS, lookbackDays)
  const [pageSize, setPageSize] = useChoice('tq.dayEndDash.pageSize', PAGE_SIZES, 10)
  const { data, error, isFetching, dataUpdatedAt, refetch } = useQuery({
    queryKey: ['day_end_closures', 'status', onDevice, branchId ?? tenantId, days],
    queryFn: () =>
      onDevice ? readDayEndsOnDevice(branchId!, days) : readDayEnds({ branchId, tenantId }, days),
    enabled: Boolean(branchId || (tenantId && !onDevice)),
    // Another window shows the same days, and more of them.
    placeholderData: keepPreviousData,
    networkMode: onDevice ? 'always' : undefined,
  })
  const refreshing = useSave(
    async () => {
      if (onDevice && branchId) {
        const { closures, shifts } = await pullDayEnds(branchId, days)
        if (closures + shifts > 0)
          notify.success(`Pulled ${closures} branch + ${shifts} terminal shift closure(s)`)
      }
      await refetch()
    },
    { failure: 'Refresh failed' },
  )
  const syncing = useSave((branch: string) => syncDayEnds(branch, days), {
    onSaved({ pushed, failed, pulled }) {
      if (failed > 0)
        notify.warning(`${failed} closures could not be sent`, { description: 'They stay on this device.' })
      else notify.success(`Two-way sync complete — pushed ${pushed}, pulled ${pulled}`)
      return refetch()
    },
    failure: 'Fetch failed',
  })
  const card = useCard()
  const isBusy = isFetching || refreshing.isPending || syncing.isPending
  const missing = (data ?? []).flatMap((branch) => branch.days).filter(isMissing).length

  return (
    <section aria-label="Day-End Status" className={cn('min-w-0', card)}>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <h2 className="font-semibold">Day-End Status</h2>
        {missing > 0 && <State needs="now">{missing} missing</State>}
        {data && <span className="text-muted-foreground text-xs">{onDevice ? 'Local cache' : 'Live'}</span>}
        <div className="ml-auto flex gap-2 print:hidden">
          {branchId && data?.[0]?.isManager && (
            <Button
              variant="outline"
              size="sm"
              title="Push local queued day-ends/Z-reads to cloud, then pull the latest closures down"
              disabled={isBusy}
              onClick={() => syncing.mutate(branchId)}
            >
              <CloudDownload />
              <span className="max-sm:sr-only">Fetch Data</span>
            </Button>
          )}
          <Button variant="outline" size="sm" disabled={isBusy} onClick={() => refreshing.mutate()}>
            <RefreshCw className={cn(isBusy && 'animate-spin')} />
            <span className="max-sm:sr-only">Refresh</span>
          </Button>
        </div>
      </div>
      <div className="mt-2 flex flex-wrap items-center gap-x-4 gap-y-2 text-muted-foreground text-xs print:hidden">
        <SegmentedToggle label="Window" options={WINDOWS} value={days} onChange={setDays} />
        <SegmentedToggle
          className="max-sm:hidden"
          label="Show"
          options={PAGE_SIZES}
          value={pageSize}
          onChange={setPageSize}
        />
        <span>
          Last {days} days
          {dataUpdatedAt > 0 && `, ${formatDistanceToNow(dataUpdatedAt, { addSuffix: true })}`}
          {onDevice && ', offline cache'}
        </span>
      </div>
      {error && data && (
        <Alert variant="destructive" className="mt-2" title="These days could not be read again">
          {failureText(error)}
        </Alert>
      )}
      <div
        className={cn(
          'mt-3 border-t',
          compact && 'max-h-[min(55vh,520px)] overflow-y-auto',
          !compact && branchId && 'max-h-[480px] overflow-y-auto max-sm:max-h-none',
        )}
      >
        {!data && error && <LoadError what="The day ends" error={error} onRetry={refetch} />}
        {!data && !error && (
          <Skeleton className="mt-3 h-72" role="status" aria-label="Loading day-end status…" />
        )}
        {data?.every((branch) => branch.days.length === 0) && (
          <p className="py-6 text-muted-foreground">
            No day-end records available for this {onDevice ? 'terminal' : 'branch'}.
          </p>
        )}
        {data &&
          byUrgency(data).map((branch) => (
            // Another page size begins anew with one page.
            <DaysOfBranch
              key={`${branch.branchId} ${pageSize}`}
              {...props}
              branch={branch}
              pageSize={pageSize}
            />
          ))}
      </div>
    </section>
  )
}

const needOf = ({ days, lateSales }: BranchDays) => days.filter(isMissing).length * 2 + Math.min(lateSales, 1)

/** Whoever has many shops looks at the top of the list. */
const byUrgency = (branches: readonly BranchDays[]) => [...branches].sort((a, b) => needOf(b) - needOf(a))

function lastClosed({ days }: BranchDays): string {
  const last = days.find(({ closure }) => closure)
  if (!last?.closure?.closed_at) return 'No day closed lately'
  return `${dayLabel(last.trading_date)} closed ${closingMoment(last.trading_date, last.closure.closed_at)}`
}

interface DaysOfBranchProps extends DayEndDashboardProps {
  branch: BranchDays
  pageSize: number
}

function DaysOfBranch({
  branch,
  pageSize,
  compact,
  branchId,
  onDevice,
  onOpenBranch,
  onRun,
  askManager,
}: DaysOfBranchProps) {
  const isOneOfMany = !branchId
  const name = branch.branchName ?? branch.branchId
  const [shown, setShown] = useState(isOneOfMany ? 0 : pageSize)
  // Of many branches, only what needs somebody stands there at once.
  const days = shown > 0 ? branch.days.slice(0, shown) : branch.days.filter(isMissing)
  const hidden = branch.days.length - days.length
  return (
    <section aria-label={name} className="border-b last:border-b-0">
      {isOneOfMany && !compact && (
        <div className="flex min-h-row flex-wrap items-center gap-x-3 py-1">
          <h3 className="font-medium max-sm:w-full">
            {onOpenBranch ? (
              <button
                type="button"
                className="focus-ring rounded-sm underline-offset-4 hover:underline max-sm:touch-area"
                onClick={() => onOpenBranch(branch)}
              >
                {name}
              </button>
            ) : (
              name
            )}
          </h3>
          {branch.lateSales > 0 && (
            <State needs="soon">{counted(branch.lateSales, 'late sale')} to review</State>
          )}
          <span className="text-muted-foreground tabular-nums">{lastClosed(branch)}</span>
          {hidden > 0 && <More {...{ hidden, pageSize }} onShow={() => setShown(shown + pageSize)} />}
        </div>
      )}
      <ul className="divide-y divide-hairline">
        {days.map((day) => (
          <DayEndRow
            key={day.trading_date}
            branch={branch}
            day={day}
            onRun={
              onRun &&
              (() => {
                if (onDevice) notify.info(`Opening Day-End for ${dayLabel(day.trading_date)}…`)
                onRun(branch, day.trading_date)
              })
            }
            askManager={askManager}
          />
        ))}
      </ul>
      {hidden > 0 && !isOneOfMany && (
        <More {...{ hidden, pageSize }} onShow={() => setShown(shown + pageSize)} />
      )}
    </section>
  )
}

function More({ hidden, pageSize, onShow }: { hidden: number; pageSize: number; onShow: () => void }) {
  return (
    <Button
      variant="ghost"
      size="sm"
      className="ml-auto px-0 text-muted-foreground print:hidden"
      onClick={onShow}
    >
      <span>
        + Show {Math.min(hidden, pageSize)} more<span className="max-sm:sr-only"> · {hidden} hidden</span>
      </span>
    </Button>
  )
}

/** What this device shows by choice, for every such list. */
function useChoice(key: string, options: readonly { value: number }[], standard: number) {
  const [value, setValue] = useState(() => {
    try {
      const kept = Number(localStorage.getItem(key))
      return options.some((option) => option.value === kept) ? kept : standard
    } catch {
      return standard
    }
  })
  function choose(next: number) {
    setValue(next)
    try {
      localStorage.setItem(key, String(next))
    } catch {
      // It holds until the page closes.
    }
  }
  return [value, choose] as const
}
