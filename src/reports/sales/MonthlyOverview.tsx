import { counted } from '@/shared/counted'
import { money } from '@/shared/officeText'
import { FactRow } from '@/ui/Facts'
import { Figure, FigureRow } from '@/ui/Figure'
import type { ReportPlace } from '../center/catalogue'
import { quotient, sumOf } from '../report/columns'
import { ReportScreen } from '../report/ReportScreen'
import { MONTHLY_OVERVIEW, type OverviewDay } from './monthlyOverview'

export default function MonthlyOverview({ customerId, branchId }: ReportPlace) {
  return (
    <ReportScreen report={MONTHLY_OVERVIEW} customerId={customerId} branchId={branchId}>
      {(days) => <Totals days={days} />}
    </ReportScreen>
  )
}

function Totals({ days }: { days: readonly OverviewDay[] }) {
  const sum = (...keys: Exclude<keyof OverviewDay, 'day'>[]) =>
    keys.reduce((total, key) => total + sumOf(days, key), 0)
  const tenders = [
    { label: 'Cash', value: money(sum('cash')) },
    { label: 'Card', value: money(sum('card', 'zapper', 'yoco')) },
    { label: 'EFT', value: money(sum('eft')) },
    { label: 'Voucher', value: money(sum('voucher')) },
    { label: 'Account', value: money(sum('account')) },
    { label: 'All other', value: money(sum('other', 'wallet', 'platform')) },
  ]
  return (
    <div className="grid gap-4">
      <FigureRow>
        <Figure
          label="Gross sales"
          value={money(sum('total', 'refunds'))}
          note={counted(sum('txns'), 'order')}
        />
        <Figure label="Net sales" value={money(sum('total'))} note="After refunds" />
        <Figure
          label="Avg ticket"
          value={money(quotient(sum('total'), sum('txns')))}
          note="Net sales by order"
        />
        <Figure label="VAT" value={money(sum('vat'))} note="Part of net sales" />
        <Figure label="Discounts" value={money(sum('discounts'))} note="Already taken off" />
        <Figure
          label="Refunds"
          value={money(sum('refunds'))}
          note={`${counted(sum('refunds_count'), 'receipt')} with goods back`}
        />
        <Figure label="Voids" value={money(sum('voids'))} note={counted(sum('voids_count'), 'voided sale')} />
      </FigureRow>
      <FactRow facts={tenders} />
    </div>
  )
}
