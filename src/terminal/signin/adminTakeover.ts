import { backendClient } from '@/core/backendClient'
import { mirrorToShell } from '@/core/shell/shellCreds'
import { endTerminalSession, writeTerminalSession } from '@/device/terminalSession'
import { requireSecureStorage } from '../credentials/secureStorage'

export interface TakeoverRequest {
  terminalCode: string
  branchId: string
}

/** What the list of terminals sends along when the operator's staff open one of them. */
export function takeoverRequest(state: unknown): TakeoverRequest | null {
  const { terminalCode, branchId } = (state ?? {}) as Partial<TakeoverRequest>
  return terminalCode && branchId ? { terminalCode, branchId } : null
}

/** Runs a terminal under the administrator's own rights. False when there is no such terminal. */
export async function takeOverTerminal({ terminalCode, branchId }: TakeoverRequest): Promise<boolean> {
  await requireSecureStorage()
  const [terminal, branch] = await Promise.all([
    backendClient
      .from('terminals')
      .select('id, terminal_code, branch_id')
      .eq('terminal_code', terminalCode)
      .eq('branch_id', branchId)
      .maybeSingle(),
    backendClient.from('branches').select('customer_id').eq('id', branchId).maybeSingle(),
  ])
  if (!terminal.data || !branch.data) return false
  writeTerminalSession({
    terminal_id: terminal.data.id,
    terminal_code: terminal.data.terminal_code,
    branch_id: branchId,
    customer_id: branch.data.customer_id,
    admin_takeover: true,
    logged_in_at: new Date().toISOString(),
  })
  try {
    await mirrorToShell()
  } catch (error) {
    await endTerminalSession()
    throw error
  }
  return true
}
