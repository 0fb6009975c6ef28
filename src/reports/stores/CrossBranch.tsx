import { useMemo, useState } from 'react'
import { count, money, percent } from '@/shared/officeText'
import { Select } from '@/ui/fields/Select'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import type { ReportPlace } from '../center/catalogue'
import { sumOf } from '../report/columns'
import { ReportScreen } from '../report/ReportScreen'
import type { Report } from '../report/report'
import { type BranchFigures, basketValue, CROSS_BRANCH, discountShare, refundShare } from './branchFigures'

/** In percent. Above them somebody has to look at a branch. */
const MOST_DISCOUNTS = 10
const MOST_REFUNDS = 5

const shareState = (share: number, most: number) => (
  <State needs={share > most ? 'now' : undefined}>{percent(share)}</State>
)

function healthState({ health }: BranchFigures) {
  if (health === null) return '—'
  const score = Number(health)
  return <State needs={score < 60 ? 'now' : score < 80 ? 'soon' : undefined}>{score}</State>
}

const STATES: Record<string, Report<BranchFigures>['columns'][number]['render']> = {
  discount_rate: (row) => shareState(discountShare([row]), MOST_DISCOUNTS),
  refund_rate: (row) => shareState(refundShare([row]), MOST_REFUNDS),
  health: healthState,
}

const ON_PAGE: Report<BranchFigures> = {
  ...CROSS_BRANCH,
  columns: CROSS_BRANCH.columns.map((column) => ({
    ...column,
    render: STATES[column.key] ?? column.render,
  })),
}

/** What the league and its chart can go by. */
const RANKINGS = {
  sales: { label: 'By Sales', of: (row: BranchFigures) => row.total },
  ticket: { label: 'By Avg Ticket', of: (row: BranchFigures) => basketValue([row]) },
  health: { label: 'By Health', of: (row: BranchFigures) => Number(row.health ?? -1) },
}

type RankingKey = keyof typeof RANKINGS

const CHOICES = (Object.keys(RANKINGS) as RankingKey[]).map((value) => ({
  value,
  label: RANKINGS[value].label,
}))

export default function CrossBranch({ customerId }: ReportPlace) {
  const [ranking, rankBy] = useState<RankingKey>('sales')
  const report = useMemo((): Report<BranchFigures> => {
    const { of } = RANKINGS[ranking]
    return { ...ON_PAGE, sort: (one, other) => of(other) - of(one) }
  }, [ranking])
  return (
    <ReportScreen
      report={report}
      customerId={customerId}
      branchId=""
      controls={
        <Select
          aria-label="Ranking"
          className="h-control-sm w-40"
          options={CHOICES}
          value={ranking}
          onValueChange={rankBy}
        />
      }
    >
      {(rows) => (
        <StatRow>
          <StatCard
            label="Active Stores"
            value={count(rows.filter(({ orders }) => orders > 0).length)}
            sub={`Of ${count(rows.length)}`}
          />
          <StatCard label="Combined Sales" value={money(sumOf(rows, 'total'))} sub="With VAT" />
          <StatCard label="Combined Orders" value={count(sumOf(rows, 'orders'))} sub="Receipts" />
        </StatRow>
      )}
    </ReportScreen>
  )
}
