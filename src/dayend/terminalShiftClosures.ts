import { offlineStorage, requestIndexedDBRepair, STORES } from '@/core/offline/offlineStorage'
import type { ActionFields } from '@/device/terminalProxy'
import { randomText } from '@/shared/ids'
import type { TradingDate } from '@/shared/tradingDay'

/** What the till knows when it closes a shift with a Z-read. */
export interface ShiftClose {
  tenant_id: string | null
  branch_id: string
  terminal_id: string | null
  terminal_label?: string | null
  trading_date: TradingDate
  closed_by?: string | null
  closed_by_name?: string | null
  opening_float?: number
  cash_counted?: number
  cash_expected?: number
  cash_variance?: number
  card_counted?: number
  card_expected?: number
  card_variance?: number
  total_revenue?: number
  transaction_count?: number
  drawer_payouts_total?: number
  notes?: string | null
  /** The shift that was counted. */
  cash_session_id?: string | null
  /** How it was counted. Sent with the Z-read, so that neither stands without the other. */
  count?: ActionFields<'sync_terminal_shift_close'>['item']['count']
}

/** A Z-read as this device keeps it until the backend holds it, and after. */
export interface LocalShiftClosure extends ShiftClose {
  client_closure_id: string
  /** Every value but "synced" still waits: pulled rows carry the backend's own. */
  status: 'pending_sync' | 'synced' | 'failed' | (string & {})
  attempts?: number
  last_error?: string | null
  closed_at: string
  created_at?: string
  updated_at?: string
  /** The backend could not be reached when the shift was closed. */
  offline_committed?: boolean
  shift_number?: number | null
  shift_label?: string | null
  /** Of rows that came from the backend: "skipped_offline" for a terminal that a manager left out of a day end. */
  closure_status?: string | null
}

export interface ShiftClosureFilter {
  branchId?: string | null
  tradingDate?: TradingDate | null
  terminalId?: string | null
}

export async function listLocalShiftClosures(filter: ShiftClosureFilter = {}): Promise<LocalShiftClosure[]> {
  const { branchId, tradingDate, terminalId } = filter
  const closures = await offlineStorage
    .getAll<LocalShiftClosure>(STORES.TERMINAL_SHIFT_CLOSURES)
    .catch((error) => {
      if (!isStoreMissing(error)) throw error
      requestIndexedDBRepair()
      return []
    })
  return closures.filter(
    (closure) =>
      (!branchId || closure.branch_id === branchId) &&
      (!tradingDate || closure.trading_date === tradingDate) &&
      (!terminalId || closure.terminal_id === terminalId),
  )
}

const isStoreMissing = (error: unknown) =>
  (error as Error | null)?.name === 'NotFoundError' ||
  /object stores was not found|schema repair/i.test(String((error as Error | null)?.message))

export async function getQueuedShiftClosures(): Promise<LocalShiftClosure[]> {
  return (await listLocalShiftClosures()).filter(({ status }) => status !== 'synced')
}

/** Whether this device has counted a shift. A manager may have taken that back since. */
export async function isShiftCounted(
  branchId: string,
  sessionIds: readonly (string | null | undefined)[],
): Promise<boolean> {
  const closures = await listLocalShiftClosures({ branchId }).catch(() => [])
  return closures.some(({ cash_session_id: id }) => id != null && sessionIds.includes(id))
}

/** The shifts that this device has counted and whose Z-read the backend may not have. */
export async function shiftsBeingClosed(): Promise<(string | null | undefined)[]> {
  const waiting = await getQueuedShiftClosures().catch(() => [])
  return waiting.map(({ cash_session_id }) => cash_session_id)
}

export const newClientClosureId = (): string => `tsc_${Date.now().toString(36)}_${randomText(8)}`

/** Counts the shifts closed on this device. It is for people to read and identifies nothing. */
export async function nextShiftNumber(
  branchId: string,
  terminalId: string | null | undefined,
  tradingDate: TradingDate,
): Promise<number> {
  if (!terminalId) return 1
  // A till that can't read its store must still be able to close its shift.
  const closures = await listLocalShiftClosures({ branchId, terminalId, tradingDate }).catch(() => [])
  return Math.max(0, ...closures.map(({ shift_number }) => Number(shift_number) || 0)) + 1
}

export function formatShiftLabel(shiftNumber: number, tradingDate: TradingDate | null | undefined): string {
  const parts = (tradingDate ?? '').split('-')
  if (parts.length !== 3) return `Shift ${shiftNumber}`
  const [year, month, day] = parts as [string, string, string]
  return `Shift ${shiftNumber} - ${day}/${month}/${year.slice(2)}`
}
