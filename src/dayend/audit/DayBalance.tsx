import { useQuery } from '@tanstack/react-query'
import { CircleCheck, CircleX } from 'lucide-react'
import { useState } from 'react'
import { day } from '@/shared/officeText'
import type { TradingDate } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { Card } from '@/ui/page/Card'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { BalanceCheckTile } from './BalanceCheckTile'
import { BALANCES, type CheckKind, checksOf, type DailyBalance, reconcileDailyBalance } from './balances'
import { CashUp } from './causes/CashUp'
import { Investigation } from './Investigation'
import { useBalanceIssues } from './useBalanceIssues'

interface DayProps {
  branchId: string
  date: TradingDate
}

/** One day: its figures, each against another, and what they say about the drawer. */
export function DayBalance({ branchId, date }: DayProps) {
  const { data, error, refetch } = useQuery({
    queryKey: [BALANCES, branchId, date],
    queryFn: () => reconcileDailyBalance(branchId, date),
  })
  if (error && !data) return <LoadError what="This day" error={error} onRetry={refetch} />
  if (data === undefined) return <Skeleton className="h-60" />
  if (!data) {
    return <Card className="p-4 text-muted-foreground">Nothing was sold on {day(date)}.</Card>
  }
  // Another day begins with none opened.
  return <Day key={data.trading_date} row={data} />
}

function Day({ row }: { row: DailyBalance }) {
  const [opened, open] = useState<CheckKind | null>(null)
  return (
    <div className="grid gap-4">
      <Checks row={row} onOpen={open} />
      {!row.sales_vs_closure_ok && <CashUpHere row={row} onPull={() => open('closure')} />}
      <Investigation row={row} kind={opened} onClose={() => open(null)} />
    </div>
  )
}

function Checks({ row, onOpen }: { row: DailyBalance; onOpen: (kind: CheckKind) => void }) {
  const Verdict = row.overall_ok ? CircleCheck : CircleX
  return (
    <Card className="p-3 sm:p-4">
      <h2 className="mb-3 flex items-center gap-2 font-semibold">
        <Verdict aria-hidden className={row.overall_ok ? 'size-5 text-success' : 'size-5 text-destructive'} />
        {row.overall_ok ? 'Balanced' : 'Balance issue'} — {day(row.trading_date)}
      </h2>
      <div className="grid grid-cols-[repeat(auto-fit,minmax(max(12rem,calc(50%-0.75rem)),1fr))] gap-2 sm:gap-3">
        {checksOf(row).map((check) => (
          <BalanceCheckTile
            key={check.kind}
            check={check}
            onOpen={check.value === null ? undefined : () => onOpen(check.kind)}
          />
        ))}
      </div>
    </Card>
  )
}

/** What somebody has to decide stands on the page, and not only behind its figure. */
function CashUpHere({ row, onPull }: { row: DailyBalance; onPull: () => void }) {
  const { data, error, refetch } = useBalanceIssues(row)
  if (error && !data) return <LoadError what="The sales behind it" error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="h-40" />
  const pull = (
    <Button size="sm" variant="outline" onClick={onPull}>
      Push / Pull from terminals
    </Button>
  )
  return <CashUp row={row} issues={data} pull={pull} />
}
