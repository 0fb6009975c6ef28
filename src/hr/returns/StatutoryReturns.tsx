import { useState } from 'react'
import { sastDateString } from '@/shared/tradingDay'
import { TabbedSections } from '@/ui/page/TabbedSections'
import type { HrProps } from '../hrSections'
import { Emp201Panel } from './Emp201Panel'
import { FilingHistory } from './FilingHistory'
import { IncentivePanel } from './IncentivePanel'
import { monthOf } from './months'
import { CertificatesPanel, UnemploymentFundPanel } from './TaxFiles'

/** What the whole company declares to the state, whichever store is chosen above. */
export default function StatutoryReturns({ tenantId }: HrProps) {
  // The declaration takes its incentive from the next tab, for the same month.
  const [month, onMonth] = useState(() => monthOf(sastDateString()))
  const ofMonth = { tenantId, month, onMonth }
  return (
    <TabbedSections
      tabs={[
        { value: 'emp201', label: 'EMP201 (Monthly)', content: <Emp201Panel {...ofMonth} /> },
        { value: 'eti', label: 'ETI', content: <IncentivePanel {...ofMonth} /> },
        { value: 'irp5', label: 'IRP5 / IT3(a)', content: <CertificatesPanel tenantId={tenantId} /> },
        { value: 'ui19', label: 'UI-19', content: <UnemploymentFundPanel tenantId={tenantId} /> },
        { value: 'history', label: 'Filing History', content: <FilingHistory tenantId={tenantId} /> },
      ]}
    />
  )
}
