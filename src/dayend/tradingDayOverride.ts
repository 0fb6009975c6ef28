import { backendClient } from '@/core/backendClient'
import { getTerminalAuth } from '@/device/terminalAuth'
import { type ActionFields, askForBranch, selectWithProxyFallback } from '@/device/terminalProxy'
import { sastDateString, type TradingDate } from '@/shared/tradingDay'
import { isClosedOnDate, readCachedTradingSchedule } from './tradingSchedule'

/** A manager let a branch trade on a day on which it is closed. */
export interface TradingDayOverride {
  tenantId: string | null
  branchId: string
  terminalId?: string | null
  tradingDate: TradingDate
  openedBy?: string | null
  managerUserId?: string | null
  reason?: string | null
  /** The manager's word, which the backend wants of a till. Without a line there is none. */
  approval?: ActionFields<'record_trading_day_override'>['approval']
}

const flagKey = (branchId: string, date: TradingDate) => `tillora.tradingOverride.${branchId}.${date}`

export function hasLocalTradingOverride(
  branchId: string | null | undefined,
  date: TradingDate = sastDateString(),
): boolean {
  if (!branchId) return false
  try {
    return localStorage.getItem(flagKey(branchId, date)) === '1'
  } catch {
    return false
  }
}

/** Tells the days on which the branch didn't trade, and nobody has to close, as far as this device knows. */
export function closedDaysOf(branchId: string): (date: TradingDate) => boolean {
  const schedule = readCachedTradingSchedule(branchId)
  return (date) => isClosedOnDate(schedule, date) && !hasLocalTradingOverride(branchId, date)
}

/** Whether another terminal of the branch was opened for that day. Unknown counts as no. */
export async function hasTradingDayOverride(
  branchId: string,
  date: TradingDate = sastDateString(),
): Promise<boolean> {
  try {
    const query = () =>
      backendClient
        .from('trading_day_overrides')
        .select('*')
        .eq('branch_id', branchId)
        .eq('trading_date', date)
        .limit(1)
    const rows = await selectWithProxyFallback('trading_day_overrides', branchId, query, {
      tradingDate: date,
    })
    return rows.some((row) => row.branch_id === branchId && row.trading_date === date)
  } catch {
    return false
  }
}

/** Opens the day on this terminal at once; the others of the branch learn of it when they next start. */
export async function recordTradingDayOverride(override: TradingDayOverride): Promise<void> {
  rememberTradingOverride(override.branchId, override.tradingDate)
  const row = {
    tenant_id: override.tenantId,
    branch_id: override.branchId,
    terminal_id: override.terminalId ?? null,
    trading_date: override.tradingDate,
    opened_by: override.openedBy ?? null,
    manager_user_id: override.managerUserId ?? null,
    reason: override.reason ?? null,
  }
  try {
    const { branchId, approval } = override
    const { error } = await backendClient.from('trading_day_overrides').insert(row)
    if (!error) return
    const terminalAuth = getTerminalAuth({ branchId, evenIfRefused: true })
    await askForBranch('record_trading_day_override', branchId, terminalAuth, { override: row, approval })
  } catch (error) {
    // The manager has decided and this till trades: the others ask for a code of their own.
    console.warn('[tradingDayOverride] not recorded on the backend', error)
  }
}

export function rememberTradingOverride(branchId: string, date: TradingDate): void {
  try {
    localStorage.setItem(flagKey(branchId, date), '1')
  } catch {
    // Full or forbidden storage: the next start asks for the code again.
  }
}
