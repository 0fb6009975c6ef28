import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { DebtorList } from './DebtorList'
import { InvoiceList } from './InvoiceList'

export default function InvoicesAndDebtors() {
  return (
    <div className="grid gap-3">
      <PageHeader
        embedded
        title="Platform Invoicing"
        subtitle="Recurring proforma & tax invoices issued to clients on subscription due-dates."
      />
      <TabbedSections
        tabs={[
          { value: 'invoices', label: 'Invoices', content: <InvoiceList /> },
          { value: 'debtors', label: 'Debtors', content: <DebtorList /> },
        ]}
      />
    </div>
  )
}
