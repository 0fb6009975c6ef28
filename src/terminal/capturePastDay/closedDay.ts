import { backendClient } from '@/core/backendClient'
import { type CachedClosure, listCachedClosures } from '@/device/history/closureCache'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import type { TradingDate } from '@/shared/tradingDay'
import { withTimeout } from '@/shared/withTimeout'

/** A manager looks at the dialog meanwhile. */
const ANSWER_LIMIT_MS = 5_000

/** Whether the branch has closed a day, and not reopened it since. Offline the device's own memory decides. */
export async function isDayClosed(branchId: string, date: TradingDate): Promise<boolean> {
  const online = navigator.onLine ? await readClosures(branchId, date).catch(() => null) : null
  const remembered = await listCachedClosures(branchId).catch(() => [])
  // Beside an answer of the backend only a day end counts that it can't know of yet.
  const closures = online ? [...online, ...remembered.filter(({ pending }) => pending)] : remembered
  return closures.some(({ trading_date, status }) => trading_date === date && status !== 'reopened')
}

function readClosures(branchId: string, date: TradingDate): Promise<CachedClosure[]> {
  const read = selectWithProxyFallback(
    'day_end_closures',
    branchId,
    () => backendClient.from('day_end_closures').select().eq('branch_id', branchId).eq('trading_date', date),
    { tradingDate: date },
  )
  return withTimeout(read, ANSWER_LIMIT_MS)
}
