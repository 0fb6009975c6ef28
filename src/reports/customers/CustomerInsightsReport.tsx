import { count, money } from '@/shared/officeText'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import type { ReportPlace } from '../center/catalogue'
import { quotient } from '../report/columns'
import { ReportScreen } from '../report/ReportScreen'
import { CUSTOMER_INSIGHTS, type TopCustomer } from './customerInsights'

export default function CustomerInsightsReport({ customerId, branchId }: ReportPlace) {
  return (
    <ReportScreen report={CUSTOMER_INSIGHTS} customerId={customerId} branchId={branchId}>
      {([first]) => <Customers customers={first?.customers ?? 0} spent_by_all={first?.spent_by_all ?? 0} />}
    </ReportScreen>
  )
}

function Customers({ customers, spent_by_all: spent }: Pick<TopCustomer, 'customers' | 'spent_by_all'>) {
  return (
    <StatRow>
      <StatCard label="Total Customers" value={count(customers)} sub="Active patrons" />
      <StatCard label="Total Spent" value={money(spent)} sub="By all customers" />
      <StatCard label="Avg Spent" value={money(quotient(spent, customers))} sub="Per customer" />
    </StatRow>
  )
}
