import { usePortalContext } from '@/core/portal/PortalProvider'
import { TerminalsOfScope } from './TerminalsOfScope'

export default function TerminalsManagement() {
  const { tenantId, branchId } = usePortalContext().context
  return <TerminalsOfScope tenantId={tenantId} branchId={branchId} />
}
