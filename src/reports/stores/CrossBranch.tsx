import { count, money, percent } from '@/shared/officeText'
import { Figure, FigureRow } from '@/ui/Figure'
import { State } from '@/ui/State'
import type { ReportPlace } from '../center/catalogue'
import { sumOf } from '../report/columns'
import { ReportScreen } from '../report/ReportScreen'
import type { Report } from '../report/report'
import { type BranchFigures, CROSS_BRANCH, discountShare, refundShare } from './branchFigures'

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

export default function CrossBranch({ customerId }: ReportPlace) {
  return (
    <ReportScreen report={ON_PAGE} customerId={customerId} branchId="">
      {(rows) => (
        <FigureRow>
          <Figure
            label="Active Stores"
            value={count(rows.filter(({ orders }) => orders > 0).length)}
            note={`Of ${count(rows.length)}`}
          />
          <Figure label="Combined Sales" value={money(sumOf(rows, 'total'))} note="With VAT" />
          <Figure label="Combined Orders" value={count(sumOf(rows, 'orders'))} note="Receipts" />
        </FigureRow>
      )}
    </ReportScreen>
  )
}
