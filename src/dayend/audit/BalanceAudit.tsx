import { useQuery, useQueryClient } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { useRef, useState } from 'react'
import { useSearchParams } from 'react-router'
import { branchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { count } from '@/shared/officeText'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { SearchField } from '@/ui/dataTable/DataTableToolbar'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { Select } from '@/ui/fields/Select'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { BalanceCalendar } from './BalanceCalendar'
import { BALANCES, readHolidays, reconcileDailyBalanceRange } from './balances'
import { DayBalance } from './DayBalance'
import { ForBookkeepers } from './ForBookkeepers'

const RANGES = [7, 30, 60, 90].map((value) => ({ value, label: `${value}D` }))
const USUAL_DAYS = 30

export default function BalanceAuditPage() {
  return (
    <ForBookkeepers>
      <AuditHere />
    </ForBookkeepers>
  )
}

/** A branch's own back office shows that branch, head office lets one be chosen. */
function AuditHere() {
  const { tenantId, branchId } = usePortalContext().context
  const [picked, pick] = useState<string>()
  const branches = useQuery({ ...branchesOf(tenantId ?? ''), enabled: Boolean(tenantId) && !branchId })
  const audited = branchId ?? picked ?? branches.data?.[0]?.id
  if (branches.error) {
    return <LoadError what="The branches" error={branches.error} onRetry={branches.refetch} />
  }
  return (
    <Audit
      key={audited}
      branchId={audited}
      branchChoice={
        !branchId && (
          <Select
            aria-label="Branch"
            placeholder="Select branch"
            className="w-56"
            value={audited}
            onValueChange={pick}
            options={(branches.data ?? []).map(({ id, name }) => ({ value: id, label: name }))}
          />
        )
      }
    />
  )
}

type Shown = 'all' | 'balanced' | 'issues'

const isDay = (text: string) => /^\d{4}-\d\d-\d\d$/.test(text) && !Number.isNaN(Date.parse(text))

const TITLES: Partial<Record<Shown, string>> = { issues: 'Days with issues', balanced: 'Balanced days' }

function Audit({ branchId, branchChoice }: { branchId?: string; branchChoice: React.ReactNode }) {
  const [days, setDays] = useState(USUAL_DAYS)
  const [shown, show] = useState<Shown>('all')
  const [search, setSearch] = useState('')
  const [address, setAddress] = useSearchParams()
  const dayAt = useRef<HTMLDivElement>(null)
  const client = useQueryClient()
  const range = useQuery({
    queryKey: [BALANCES, branchId, days],
    queryFn: () => reconcileDailyBalanceRange(branchId!, days),
    enabled: Boolean(branchId),
    placeholderData: (before) => before,
  })
  const { data: holidays = new Map() } = useQuery({
    queryKey: ['hr_public_holidays', 'audit'],
    queryFn: () => readHolidays(addDays(sastDateString(), -100)),
  })

  const rows = range.data ?? []
  const atFault = rows.filter(({ overall_ok }) => !overall_ok)
  const counts = { all: rows.length, balanced: rows.length - atFault.length, issues: atFault.length }
  const found = rows.filter(
    ({ trading_date, overall_ok }) =>
      trading_date.includes(search.trim()) && (shown === 'all' || overall_ok === (shown === 'balanced')),
  )
  // Whoever comes here wants to know what is wrong, and stays with that day once it is mended.
  const [begun, begin] = useState<TradingDate>()
  if (range.data && !begun) begin(atFault.at(-1)?.trading_date ?? addDays(sastDateString(), -1))
  const chosen = address.get('day') ?? begun ?? sastDateString()
  const choose = (day: TradingDate) => {
    setAddress(
      (params) => {
        params.set('day', day)
        return params
      },
      { replace: true },
    )
    // On a phone the day stands below the calendar.
    dayAt.current?.scrollIntoView({ block: 'nearest' })
  }
  const find = (text: string) => {
    setSearch(text)
    // Also one that the calendar doesn't reach.
    if (isDay(text.trim())) choose(text.trim())
  }

  return (
    <>
      <PageHeader
        back={{ to: '/dashboard', label: 'Back to Command Center' }}
        title="Balance Audit"
        subtitle="Sales vs Items vs Cash-Up vs Ledger — reconciled per trading day."
        actions={
          <>
            {branchChoice}
            <Button
              variant="outline"
              size="icon"
              aria-label="Refresh"
              disabled={range.isFetching}
              onClick={() => void client.invalidateQueries({ queryKey: [BALANCES] })}
            >
              <RefreshCw className={range.isFetching ? 'animate-spin' : undefined} />
            </Button>
          </>
        }
      />
      <div className="flex flex-wrap items-center gap-2">
        <SegmentedToggle options={RANGES} value={days} onChange={setDays} />
        <SegmentedToggle
          options={[
            { value: 'all', label: `All ${counts.all}` },
            { value: 'balanced', label: `Balanced ${counts.balanced}` },
            { value: 'issues', label: `Issues ${counts.issues}` },
          ]}
          value={shown}
          onChange={show}
        />
        <SearchField placeholder="Find date (YYYY-MM-DD)" text={search} onType={find} />
        {(days !== USUAL_DAYS || shown !== 'all' || search !== '') && (
          <Button
            variant="ghost"
            onClick={() => {
              setDays(USUAL_DAYS)
              show('all')
              setSearch('')
            }}
          >
            Clear filters
          </Button>
        )}
      </div>
      {range.error && !range.data ? (
        <LoadError what="The balances" error={range.error} onRetry={range.refetch} />
      ) : (
        <div className="grid items-start gap-4 xl:grid-cols-[minmax(0,34rem)_minmax(0,1fr)]">
          <Section
            title={TITLES[shown] ?? `Last ${days} trading days`}
            action={
              <span className="text-muted-foreground text-xs tabular-nums">
                {count(found.length)} of {count(rows.length)}
              </span>
            }
          >
            {range.isPending && branchId ? (
              <Skeleton className="h-80" />
            ) : found.length > 0 ? (
              <BalanceCalendar rows={found} holidays={holidays} chosen={chosen} onChoose={choose} />
            ) : (
              <EmptyState
                title={
                  rows.length > 0
                    ? 'No trading days match the current filters.'
                    : 'Nothing was sold in these days.'
                }
              />
            )}
          </Section>
          <div ref={dayAt} className="min-w-0">
            {branchId && !range.isPending && <DayBalance key={chosen} branchId={branchId} date={chosen} />}
          </div>
        </div>
      )}
    </>
  )
}
