import { TabbedSections } from '@/ui/TabbedSections'
import { DebtorList } from './DebtorList'
import { InvoiceList } from './InvoiceList'

export default function InvoicesAndDebtors() {
  return (
    <TabbedSections
      tabs={[
        { value: 'invoices', label: 'Invoices', content: <InvoiceList /> },
        { value: 'debtors', label: 'Debtors', content: <DebtorList /> },
      ]}
    />
  )
}
