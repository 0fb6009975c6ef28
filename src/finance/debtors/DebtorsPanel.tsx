import { useQuery } from '@tanstack/react-query'
import { CalendarClock, Users, Wallet } from 'lucide-react'
import { useState } from 'react'
import { count, money } from '@/shared/officeText'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { TabbedSections } from '@/ui/page/TabbedSections'
import type { BookProps } from '../ledger/books'
import { AgedReceivablesView } from './AgedReceivablesView'
import { DebtorList } from './DebtorList'
import { AGE_OF_BUCKET, type InvoiceFilter, totalsOf } from './debtors'
import { InvoiceList } from './InvoiceList'
import { PaymentList } from './PaymentList'
import { StatementList } from './StatementList'
import { statementCount } from './statements'

/** On a phone a tap on the figure tells as much, and the list begins higher. */
const LeadsTo = ({ children }: { children: string }) => <span className="max-sm:hidden">{children}</span>

/** What the clients of one book owe, and what is done about it. */
export function DebtorsPanel({
  bookId,
  tenantId,
  firstTab = 'customers',
}: BookProps & { firstTab?: string }) {
  const [tab, setTab] = useState(firstTab)
  const [filter, setFilter] = useState<InvoiceFilter>({})
  const { data: totals } = useQuery(totalsOf(bookId))
  const { data: statements } = useQuery(statementCount(tenantId))

  function showInvoices(next: InvoiceFilter) {
    setFilter(next)
    setTab('invoices')
  }

  return (
    <div className="grid grid-cols-1 gap-4">
      <StatRow>
        <StatCard
          label="Total Outstanding"
          value={money(totals?.outstanding)}
          sub={<LeadsTo>View all outstanding invoices</LeadsTo>}
          tooltip="What clients owe. Account 1300 also holds what members owe on their patron accounts."
          icon={Wallet}
          onClick={() => showInvoices({})}
        />
        <StatCard
          label="Overdue Invoices"
          value={count(totals?.overdue)}
          sub={<LeadsTo>View overdue invoices</LeadsTo>}
          icon={CalendarClock}
          color="destructive"
          onClick={() => showInvoices({ isOverdue: true })}
        />
        <StatCard
          label="Active Customers"
          value={count(totals?.clients)}
          sub={<LeadsTo>View customer list</LeadsTo>}
          icon={Users}
          color="info"
          onClick={() => setTab('customers')}
        />
      </StatRow>
      <TabbedSections
        value={tab}
        onValueChange={setTab}
        tabs={[
          {
            value: 'customers',
            label: 'Customers',
            content: <DebtorList tenantId={tenantId} bookId={bookId} />,
          },
          {
            value: 'invoices',
            label: 'Invoices',
            content: (
              <InvoiceList bookId={bookId} tenantId={tenantId} filter={filter} onFilterChange={setFilter} />
            ),
          },
          {
            value: 'payments',
            label: 'Payments',
            content: <PaymentList bookId={bookId} tenantId={tenantId} />,
          },
          {
            value: 'aging',
            label: 'Aging Report',
            content: (
              <AgedReceivablesView
                tenantId={tenantId}
                onDrill={(clientId, bucket, asOf) =>
                  showInvoices({ clientId, age: AGE_OF_BUCKET[bucket], asOf })
                }
              />
            ),
          },
          {
            value: 'statements',
            label: 'Statements',
            badge: statements,
            content: <StatementList tenantId={tenantId} />,
          },
        ]}
      />
    </div>
  )
}
