import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { updateExpected } from '@/core/writes'

export async function readSandboxBranch(branchId: string) {
  const { data, error } = await backendClient
    .from('branches')
    .select('id, name, is_sandbox')
    .eq('id', branchId)
    .maybeSingle()
  if (error) throw error
  return data
}

export const setSandbox = (branchId: string, on: boolean) =>
  updateExpected('branches', branchId, {}, { is_sandbox: on })

export interface WipeReport {
  results: Record<string, { deleted?: number; restored?: number; error?: string }>
  restored_movements?: number
}

export const removedRows = ({ results }: WipeReport): number =>
  Object.values(results).reduce((sum, { deleted = 0 }) => sum + deleted, 0)

/** Whether test rows were left behind, which must not end up in live books. */
export const isIncomplete = ({ results }: WipeReport): boolean =>
  Object.values(results).some(({ error }) => error)

/** Removes the test data, and with `goLive` ends the test mode once all of it is gone. */
export async function wipeSandbox(branchId: string, goLive: boolean): Promise<WipeReport> {
  const reply = await callServerFunction(
    'branch-sandbox-wipe',
    { branch_id: branchId },
    { fallback: 'Sandbox wipe failed' },
  )
  const report = { ...reply, results: reply.results ?? {} }
  if (goLive && !isIncomplete(report)) await setSandbox(branchId, false)
  return report
}
