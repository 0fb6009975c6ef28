import { sastDateString } from '@/shared/tradingDay'
import { applyHDCOrderNumberPrefix } from '@/terminal/pastDay/historicalDayCapture'
import type { HistoricalCapture } from '../sale/saleRows'

const COUNTER_KEY = 'tillora.offlineOrderCounter.'

/** What the receipt of a sale says that the backend has not numbered. It counts the terminal's sales of the day. */
export function nextOfflineNumber(
  branchCode: string | null | undefined,
  capture: HistoricalCapture | null,
): string {
  const number = `${branchCode || 'OFF'}-OFF${String(countUp(capture?.effective_trading_date)).padStart(3, '0')}`
  return capture ? applyHDCOrderNumberPrefix(number) : number
}

function countUp(date = sastDateString()): number {
  try {
    const count = (Number.parseInt(localStorage.getItem(COUNTER_KEY + date) ?? '', 10) || 0) + 1
    localStorage.setItem(COUNTER_KEY + date, String(count))
    return count
  } catch {
    return Math.floor(Date.now() / 1000) % 1000
  }
}
