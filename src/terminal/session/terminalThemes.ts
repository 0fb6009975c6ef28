import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { readTerminalSession } from '@/device/terminalSession'

/** The colours of the terminal's company. Without a line the device goes on with those that it has shown last. */
export async function readThemesOfTerminal(tenantId: string): Promise<Row<'tenant_themes'>[]> {
  const branchId = readTerminalSession()?.branch_id
  if (!branchId) return []
  return selectWithProxyFallback('tenant_themes', branchId, () =>
    backendClient.from('tenant_themes').select('*').eq('tenant_id', tenantId),
  )
}
