import type { PartialPlace } from '@/core/place'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { readTerminalSession } from '@/device/terminalSession'

/**
 * The branch and company that this device works for. A till normally has nobody signed in to the back office, and then
 * only its own session knows them.
 */
export function useTerminalPlace(): PartialPlace {
  const { branchId, tenantId } = usePortalContext().context
  const session = readTerminalSession()
  if (!session?.branch_id) return { branchId, tenantId }
  return { branchId: session.branch_id, tenantId: session.customer_id ?? tenantId }
}
