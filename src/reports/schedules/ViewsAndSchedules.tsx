import { useMemo } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { EmptyState } from '@/ui/page/EmptyState'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { DeliveryHealth } from './DeliveryHealth'
import { DeliveryProof } from './DeliveryProof'
import { RecipientGroups } from './RecipientGroups'
import { ReportSchedules } from './ReportSchedules'
import { SavedViews } from './SavedViews'
import { SchedulingStatus } from './SchedulingStatus'

/** Reports that come by themselves, and whether they arrive. */
export default function ViewsAndSchedules() {
  const { tenantId = '', branchId } = usePortalContext().context
  const place = useMemo(() => ({ tenantId, branchId }), [tenantId, branchId])
  if (!tenantId) return <EmptyState title="Open a company to see its scheduled reports" />
  return (
    <div className="grid grid-cols-1 gap-4">
      <SavedViews />
      <ReportSchedules place={place} />
      <TabbedSections
        tabs={[
          {
            value: 'status',
            label: 'Scheduling Status',
            content: <SchedulingStatus tenantId={tenantId} />,
          },
          { value: 'proof', label: 'Delivery Proof', content: <DeliveryProof tenantId={tenantId} /> },
          {
            value: 'health',
            label: 'Recipient Delivery Health',
            content: <DeliveryHealth tenantId={tenantId} />,
          },
          { value: 'groups', label: 'Recipient Groups', content: <RecipientGroups tenantId={tenantId} /> },
        ]}
      />
    </div>
  )
}
