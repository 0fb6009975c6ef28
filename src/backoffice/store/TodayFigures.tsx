import { Banknote, Package, Receipt, RotateCcw, Scale, ShoppingBasket } from 'lucide-react'
import { BalanceHealthTile } from '@/dayend/audit/BalanceHealthTile'
import { useCanOpen } from '@/frame/navigation/useNavigation'
import { tabPath } from '@/frame/tabs/officePage'
import { count, money } from '@/shared/officeText'
import { StatCard, type StatCardProps, StatRow } from '@/ui/figures/StatCard'
import { Skeleton } from '@/ui/page/Skeleton'
import {
  type BranchFigures,
  CASH_TOLERANCE,
  MANY_LOW,
  MANY_REFUNDS,
  peakHour,
  reportPath,
} from './branchFigures'

interface Tile extends StatCardProps {
  to: string
  needs?: 'now' | 'soon'
}

const COLOURS = { now: 'destructive', soon: 'warning' } as const

function tilesOf(figures: BranchFigures): Tile[] {
  const { sales, before, refunds, cash_variance, low_stock } = figures
  return [
    {
      label: 'Revenue Today',
      value: money(sales.total),
      icon: Banknote,
      // Before the shop opens there is nothing to measure against, though yesterday was a good day.
      trend:
        before.total > 0
          ? { value: (sales.total / before.total - 1) * 100, label: 'vs yesterday' }
          : undefined,
      sub: 'No sales by now yesterday',
      to: reportPath('sales-summary', figures),
    },
    {
      label: 'Transactions',
      value: count(sales.count),
      icon: Receipt,
      color: 'info',
      sub: sales.count > 0 ? `Peak ${peakHour(figures)}` : 'No sales yet',
      to: reportPath('sales-summary', figures),
    },
    {
      label: 'Avg Basket',
      value: money(sales.count > 0 ? sales.total / sales.count : 0),
      icon: ShoppingBasket,
      color: 'info',
      sub: 'Per transaction',
      to: reportPath('sales-summary', figures),
    },
    {
      label: 'Refunds',
      value: count(refunds.count),
      icon: RotateCcw,
      sub: refunds.count > 0 ? money(refunds.total) : 'None today',
      needs: refunds.count > MANY_REFUNDS ? 'soon' : undefined,
      to: reportPath('refund-void-reasons', figures),
    },
    {
      label: 'Cash Variance',
      value: money(cash_variance),
      icon: Scale,
      sub: cash_variance > CASH_TOLERANCE ? 'Investigate' : 'Within tolerance',
      needs: cash_variance > CASH_TOLERANCE ? 'now' : undefined,
      to: reportPath('cashier-variance', figures),
    },
    {
      label: 'Low Stock',
      value: count(low_stock),
      icon: Package,
      sub: low_stock > 0 ? 'Need reorder' : 'Healthy',
      needs: low_stock > MANY_LOW ? 'now' : low_stock > 0 ? 'soon' : undefined,
      to: tabPath('reorder-levels'),
    },
  ]
}

const LABELS = ['Revenue Today', 'Transactions', 'Avg Basket', 'Refunds', 'Cash Variance', 'Low Stock']

export function TodayFigures({ figures }: { figures: BranchFigures | undefined }) {
  const canOpen = useCanOpen()
  return (
    <StatRow>
      <BalanceHealthTile />
      {figures
        ? tilesOf(figures).map(({ needs, to, color = 'success', ...tile }) => (
            <StatCard
              key={tile.label}
              {...tile}
              color={needs ? COLOURS[needs] : color}
              to={canOpen(to) ? to : undefined}
            />
          ))
        : LABELS.map((label) => (
            <StatCard
              key={label}
              label={label}
              value={<Skeleton className="my-1 h-6 w-20 sm:h-8" />}
              sub="Loading…"
            />
          ))}
    </StatRow>
  )
}
