import { backendClient } from '@/core/backendClient'
import { getTerminalAuth } from '@/device/terminalAuth'
import { withTimeout } from '@/shared/withTimeout'
import type { DayEndState } from '../closeDay'

/** Whoever closes the day doesn't wait for what only spares him a mistake. */
const ANSWER_LIMIT_MS = 2500

/**
 * What to say to somebody who is about to close today for a branch at which nothing has happened, while the tills of another
 * one are open. A till belongs to its branch, so only the office can have chosen the wrong one.
 */
export async function openElsewhere(
  { tradingDate, runningDay, figures }: DayEndState,
  branchId: string,
  tenantId: string | null,
): Promise<string | null> {
  const isQuiet = figures.cash.drawers === 0 && figures.sales.sales_count === 0
  if (!isQuiet || !tenantId || tradingDate < runningDay || getTerminalAuth({ branchId })) return null
  try {
    const request = backendClient
      .from('cash_register_sessions')
      .select('branch_id, session_number, branches!inner(name, customer_id)')
      .eq('status', 'open')
      .eq('branches.customer_id', tenantId)
      .order('opened_at', { ascending: false })
      .throwOnError()
    const { data: open } = await withTimeout(request, ANSWER_LIMIT_MS, 'day-end open-session guard')
    if (open.length === 0 || open.some(({ branch_id }) => branch_id === branchId)) return null
    const { session_number, branches } = open[0]!
    return `The open till${session_number ? ` (${session_number})` : ''} is at "${branches.name}", not the branch you're currently viewing. Switch to "${branches.name}" in the branch portal and try again.`
  } catch (error) {
    console.warn('[day end] open tills elsewhere not looked for', error)
    return null
  }
}
