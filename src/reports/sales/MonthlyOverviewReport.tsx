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
import { money } from '@/shared/officeText'
import { StatCard, StatRow } from '@/ui/StatCard'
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
        tooltip="Every completed sale of the period, with VAT and after discounts, before refunds."
      />
      <StatCard
        label="Net sales"
        icon={ShoppingBag}
        value={money(sum('total'))}
        sub="After refunds"
        tooltip="Gross sales less what was refunded: the revenue you actually kept."
      />
      <StatCard
        label="Avg ticket"
        icon={Receipt}
        value={money(quotient(sum('total'), sum('txns')))}
        sub="Net sales by order"
        tooltip="Net sales divided by the number of completed orders: the mean basket size."
      />
      <StatCard
        label="Cash"
        icon={Banknote}
        value={money(sum('cash'))}
        tooltip="All that was paid in cash, the cash part of split payments included."
      />
      <StatCard
        label="Card"
        icon={CreditCard}
        value={money(sum('card', 'zapper', 'yoco'))}
        tooltip="Zapper, Yoco and other cards, the card part of split payments included."
      />
      <StatCard
        label="EFT"
        icon={Landmark}
        value={money(sum('eft'))}
        sub="Bank transfers"
        tooltip="EFT and bank transfers of all completed sales."
      />
      <StatCard
        label="Voucher"
        icon={Ticket}
        value={money(sum('voucher'))}
        sub="Gift / loyalty"
        tooltip="Vouchers, gift cards and loyalty that were redeemed."
      />
      <StatCard
        label="Account"
        icon={BookUser}
        value={money(sum('account'))}
        sub="On tab / credit"
        tooltip="Sales that were charged to a customer’s account."
      />
      <StatCard
        label="Other"
        icon={Wallet}
        value={money(sum('other', 'wallet', 'platform'))}
        sub="Wallets & platforms"
        tooltip="What was paid in any other way, such as by the app’s wallet or to a delivery platform."
      />
      <StatCard
        label="Discounts"
        icon={Tag}
        color="warning"
        value={money(sum('discounts'))}
        sub="Already taken off"
        tooltip="Discounts on lines and on whole sales, loyalty included."
      />
      <StatCard
        label="VAT (15%)"
        icon={Percent}
        value={money(sum('vat'))}
        sub="Part of net sales"
        tooltip="Output VAT on the net sales of the period."
      />
      <StatCard
        label="Refunds"
        icon={RotateCcw}
        color="destructive"
        value={money(sum('refunds'))}
        sub={`${counted(sum('refunds_count'), 'receipt')} refunded`}
        tooltip="What customers got back in the period."
      />
      <StatCard
        label="Voids"
        icon={Ban}
        color="destructive"
        value={money(sum('voids'))}
        sub={counted(sum('voids_count'), 'voided sale')}
        tooltip="Sales that were voided before they were paid. They are part of no other figure."
      />
    </StatRow>
  )
}
