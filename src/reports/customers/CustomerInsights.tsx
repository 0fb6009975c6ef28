import { count, money } from '@/shared/officeText'
import { Figure, FigureRow } from '@/ui/Figure'
import type { ReportPlace } from '../center/catalogue'
import { quotient } from '../report/columns'
import { ReportScreen } from '../report/ReportScreen'
import { CUSTOMER_INSIGHTS, type TopCustomer } from './customerInsights'

export default function CustomerInsights({ customerId, branchId }: ReportPlace) {
  return (
    <ReportScreen report={CUSTOMER_INSIGHTS} customerId={customerId} branchId={branchId}>
      {([first]) => <Customers customers={first?.customers ?? 0} spent_by_all={first?.spent_by_all ?? 0} />}
    </ReportScreen>
  )
}

function Customers({ customers, spent_by_all: spent }: Pick<TopCustomer, 'customers' | 'spent_by_all'>) {
  return (
    <FigureRow>
      <Figure label="Total Customers" value={count(customers)} note="Active patrons" />
      <Figure label="Total Spent" value={money(spent)} note="By all customers" />
      <Figure label="Avg Spent" value={money(quotient(spent, customers))} note="Per customer" />
    </FigureRow>
  )
}
