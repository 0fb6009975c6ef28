import { backendClient } from '@/core/backendClient'
import { selectWithProxyFallback } from '@/device/terminalProxy'

const usage = new Map<string, boolean>()

export function setBranchUsesKds(branchId: string | null | undefined, uses: boolean): void {
  if (branchId) usage.set(branchId, uses)
}

/** A branch that this page knows nothing about counts as using one: a ticket too many disturbs nobody. */
export function branchUsesKds(branchId: string | null | undefined): boolean {
  return usage.get(branchId ?? '') ?? true
}

const answerKey = (branchId: string) => `tillora.usesKds.${branchId}`

/**
 * Whether the branch uses a kitchen display. Without a line it is what the device heard last: a butchery's till that
 * starts offline would else print every sale for a kitchen.
 */
export async function readBranchUsesKds(branchId: string): Promise<boolean> {
  try {
    const uses = await askWhetherKdsIsUsed(branchId)
    localStorage.setItem(answerKey(branchId), String(uses))
    return uses
  } catch (error) {
    const last = localStorage.getItem(answerKey(branchId))
    if (last === null) throw error
    return last === 'true'
  }
}

/** What the branch's settings say, and where they leave it open, whether it has a station to show anything on. */
async function askWhetherKdsIsUsed(branchId: string): Promise<boolean> {
  const branches = await selectWithProxyFallback('branches', branchId, () =>
    backendClient.from('branches').select().eq('id', branchId),
  )
  const setting = branches.find(({ id }) => id === branchId)?.uses_kds
  if (typeof setting === 'boolean') return setting
  const stations = await selectWithProxyFallback('kitchen_stations', branchId, () =>
    backendClient.from('kitchen_stations').select().eq('branch_id', branchId),
  )
  return stations.some((station) => station.branch_id === branchId && station.is_active)
}
