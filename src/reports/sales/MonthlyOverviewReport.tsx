import {
  Ban,
  Banknote,
  BookUser,
  CreditCard,
  Landmark,
  Percent,
  Receipt,
  RotateCcw,
  ShoppingBag,
  Tag,
  Ticket,
  TrendingUp,
  Wallet,
} from 'lucide-react'
import { counted } from '@/shared/counted'
import { count, money } from '@/shared/officeText'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import type { ReportPlace } from '../center/catalogue'
import { quotient, sumOf } from '../report/columns'
import { ReportScreen } from '../report/ReportScreen'
import { MONTHLY_OVERVIEW, type OverviewDay } from './monthlyOverview'

export default function MonthlyOverviewReport({ customerId, branchId }: ReportPlace) {
  return (
    <ReportScreen report={MONTHLY_OVERVIEW} customerId={customerId} branchId={branchId}>
      {(days) => <Totals days={days} />}
    </ReportScreen>
  )
}

function Totals({ days }: { days: readonly OverviewDay[] }) {
  const sum = (...keys: Exclude<keyof OverviewDay, 'day'>[]) =>
    keys.reduce((total, key) => total + sumOf(days, key), 0)
  return (
    <StatRow columns={5}>
      <StatCard
        label="Gross sales"
        icon={TrendingUp}
        color="success"
        value={money(sum('total', 'refunds'))}
        sub={counted(sum('txns'), 'order')}
        tooltip="Sum of every COMPLETED sale in the period (includes VAT, discounts already applied at point of sale), before refunds."
      />
      <StatCard
        label="Net sales"
        icon={ShoppingBag}
        value={money(sum('total'))}
        sub="After refunds"
        tooltip="Gross sales − total refunded value. This is the revenue you actually kept."
      />
      <StatCard
        label="Avg ticket"
        icon={Receipt}
        value={money(quotient(sum('total'), sum('txns')))}
        sub="Net sales by order"
        tooltip="Net sales ÷ number of completed orders. The mean basket size."
      />
      <StatCard
        label="Cash"
        icon={Banknote}
        value={money(sum('cash'))}
        tooltip="Sum of all CASH legs (incl. cash leg of split payments)."
      />
      <StatCard
        label="Card"
        icon={CreditCard}
        value={money(sum('card', 'zapper', 'yoco'))}
        tooltip="Sum of all CARD legs (Zapper, Yoco and generic card). Includes the card leg of split payments."
      />
      <StatCard
        label="EFT"
        icon={Landmark}
        value={money(sum('eft'))}
        sub="Bank transfers"
        tooltip="Sum of EFT / bank-transfer legs across all completed sales."
      />
      <StatCard
        label="Voucher"
        icon={Ticket}
        value={money(sum('voucher'))}
        sub="Gift / loyalty"
        tooltip="Sum of voucher / gift-card / loyalty redemption legs."
      />
      <StatCard
        label="Account"
        icon={BookUser}
        value={money(sum('account'))}
        sub="On tab / credit"
        tooltip="Sum of on-account legs — sales billed to a customer's AR 1300 account."
      />
      <StatCard
        label="Other"
        icon={Wallet}
        value={money(sum('other', 'wallet', 'platform'))}
        sub="Unclassified"
        tooltip="Any tender that didn't match Cash, Card, EFT, Voucher or Account — usually custom or platform tenders."
      />
      <StatCard
        label="Discounts"
        icon={Tag}
        color="warning"
        value={money(sum('discounts'))}
        sub="Already taken off"
        tooltip="Sum of discounts on every completed sale (line + cart discounts combined at sale time), loyalty included."
      />
      <StatCard
        label="VAT (15%)"
        icon={Percent}
        value={money(sum('vat'))}
        sub="Part of net sales"
        tooltip="Sum of VAT on every completed sale, as the tills charged it."
      />
      <StatCard
        label="Refunds"
        icon={RotateCcw}
        color="destructive"
        value={money(sum('refunds'))}
        sub={`${count(sum('refunds_count'))} approved`}
        tooltip="Sum of refunded amounts in the period."
      />
      <StatCard
        label="Voids"
        icon={Ban}
        color="destructive"
        value={money(sum('voids'))}
        sub={counted(sum('voids_count'), 'voided sale')}
        tooltip="Voided BEFORE payment so they don't hit cash / card totals."
      />
    </StatRow>
  )
}
