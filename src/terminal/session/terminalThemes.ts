import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'
import { readExtras } from '../catalogue/storedExtras'
import { selectWithProxyFallback } from '../terminalProxy'
import { readTerminalSession } from '../terminalSession'

/** The colours of the terminal's company; without a line those of the last download. */
export async function readThemesOfTerminal(tenantId: string): Promise<Row<'tenant_themes'>[]> {
  const branchId = readTerminalSession()?.branch_id
  try {
    if (!branchId) return []
    return await selectWithProxyFallback('tenant_themes', branchId, () =>
      backendClient.from('tenant_themes').select('*').eq('tenant_id', tenantId),
    )
  } catch (error) {
    const kept = await readExtras<Row<'tenant_themes'>>('tenant_themes', tenantId)
    if (kept.length > 0) return kept
    throw error
  }
}
