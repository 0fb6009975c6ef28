import { BalanceHealthTile } from '@/dayend/audit/BalanceHealthTile'
import { change, count, money } from '@/shared/officeText'
import { Figure, type FigureProps, FigureRow } from '@/ui/Figure'
import { Skeleton } from '@/ui/Skeleton'
import { useCanOpen } from '../navigation/useNavigation'
import { tabPath } from '../tabs/officePage'
import {
  type BranchFigures,
  CASH_TOLERANCE,
  MANY_LOW,
  MANY_REFUNDS,
  peakHour,
  reportPath,
} from './branchFigures'

interface Tile extends FigureProps {
  to: string
  needs?: 'now' | 'soon'
}

const COLOURS = { now: 'text-destructive', soon: 'text-warning' }

function tilesOf(figures: BranchFigures): Tile[] {
  const { sales, before, refunds, cash_variance, low_stock } = figures
  return [
    {
      label: 'Revenue Today',
      value: money(sales.total),
      // Before the shop opens there is nothing to measure against, though yesterday was a good day.
      note:
        before.total > 0 ? `${change(sales.total, before.total)} vs yesterday` : 'No sales by now yesterday',
      to: reportPath('sales-summary', figures),
    },
    {
      label: 'Transactions',
      value: count(sales.count),
      note: sales.count > 0 ? `Peak ${peakHour(figures)}` : 'No sales yet',
      to: reportPath('sales-summary', figures),
    },
    {
      label: 'Avg Basket',
      value: money(sales.count > 0 ? sales.total / sales.count : 0),
      note: 'Per transaction',
      to: reportPath('sales-summary', figures),
    },
    {
      label: 'Refunds',
      value: count(refunds.count),
      note: refunds.count > 0 ? money(refunds.total) : 'None today',
      needs: refunds.count > MANY_REFUNDS ? 'soon' : undefined,
      to: reportPath('refund-void-reasons', figures),
    },
    {
      label: 'Cash Variance',
      value: money(cash_variance),
      note: cash_variance > CASH_TOLERANCE ? 'Investigate' : 'Within tolerance',
      needs: cash_variance > CASH_TOLERANCE ? 'now' : undefined,
      to: reportPath('cashier-variance', figures),
    },
    {
      label: 'Low Stock',
      value: count(low_stock),
      note: low_stock > 0 ? 'Need reorder' : 'Healthy',
      needs: low_stock > MANY_LOW ? 'now' : low_stock > 0 ? 'soon' : undefined,
      to: tabPath('reorder-levels'),
    },
  ]
}

const LABELS = ['Revenue Today', 'Transactions', 'Avg Basket', 'Refunds', 'Cash Variance', 'Low Stock']

export function TodayFigures({ figures }: { figures: BranchFigures | undefined }) {
  const canOpen = useCanOpen()
  return (
    <FigureRow>
      <BalanceHealthTile />
      {figures
        ? tilesOf(figures).map(({ value, needs, to, ...tile }) => (
            <Figure
              key={tile.label}
              {...tile}
              value={needs ? <span className={COLOURS[needs]}>{value}</span> : value}
              to={canOpen(to) ? to : undefined}
            />
          ))
        : LABELS.map((label) => (
            <Figure
              key={label}
              label={label}
              value={<Skeleton className="my-1 h-6 w-20 sm:h-8" />}
              note="Loading…"
            />
          ))}
    </FigureRow>
  )
}
