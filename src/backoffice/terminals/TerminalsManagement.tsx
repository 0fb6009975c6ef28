import { usePortalContext } from '@/core/portal/PortalProvider'
import { TerminalsOfScope } from './TerminalsOfScope'

export default function TerminalsManagement() {
  const { tenantId, branchId } = usePortalContext().context
  // Whatever was chosen or made in one company must not be at hand in the next.
  return <TerminalsOfScope key={`${tenantId} ${branchId}`} tenantId={tenantId} branchId={branchId} />
}
