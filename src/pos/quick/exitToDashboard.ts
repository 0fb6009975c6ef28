import { backendClient } from '@/core/backendClient'
import { leaveTill } from '../till/gates/leaveTill'
import { putCartAside } from '../till/selling/holdCart'
import type { Till } from '../till/till'

/** Ends the terminal's session for somebody who goes on in the back office. The sale on the screen is held first. */
export async function exitToDashboard(till: Till): Promise<void> {
  const hasGoods = till.cart.readCart().lines.length > 0
  if (hasGoods && !navigator.onLine) {
    void till.ask('offlineExit')
    return
  }
  if (!(await putCartAside(till, 'Exit to dashboard'))) return
  const { session, userId } = till.read().place
  if (session?.terminal_id && userId) void logExit(session.terminal_id, userId)
  await leaveTill(till, '/dashboard')
}

async function logExit(terminalId: string, userId: string): Promise<void> {
  const entry = { admin_user_id: userId, terminal_id: terminalId, action: 'exit' }
  const { error } = await backendClient.from('terminal_access_logs').insert(entry)
  if (error) console.warn('[POS] exit not logged:', error)
}
