import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useAddress } from '@/ui/useAddress'
import type { BookProps } from '../ledger/books'
import { BankVsGlPanel } from './BankVsGlPanel'
import { CashBankingTiePanel } from './CashBankingTiePanel'
import { ClearingAgingPanel } from './ClearingAgingPanel'
import { PosGlTieOutPanel } from './PosGlTieOutPanel'

/** Where money stands on one side and not on the other: tills, bank and ledger against each other. */
export function GlReconciliationDashboard({ bookId }: BookProps) {
  const [params, change] = useAddress()
  return (
    <div className="grid grid-cols-1 gap-4">
      <PageHeader
        embedded
        accent="none"
        title="GL Reconciliation Dashboard"
        subtitle="Auto-compares POS sales, bank settlement, and GL journals. Variances highlighted with drill-down."
      />
      <TabbedSections
        value={params.get('view') ?? 'pos-vs-gl'}
        onValueChange={(view) =>
          change((now) => {
            now.set('view', view)
            // Each begins with a period of its own.
            now.delete('from')
            now.delete('to')
          })
        }
        tabs={[
          { value: 'pos-vs-gl', label: 'POS vs GL Revenue', content: <PosGlTieOutPanel bookId={bookId} /> },
          { value: 'bank-vs-gl', label: 'Bank vs GL', content: <BankVsGlPanel bookId={bookId} /> },
          { value: 'clearing', label: 'Clearing Aging', content: <ClearingAgingPanel bookId={bookId} /> },
          { value: 'cash-banking', label: 'Cash Banking', content: <CashBankingTiePanel bookId={bookId} /> },
        ]}
      />
    </div>
  )
}
