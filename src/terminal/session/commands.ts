import { syncOfflineWaiterRoster } from '@/device/staff/syncRoster'
import { isKiosk } from '@/device/terminalSession'
import { printQueue } from '@/printing/queue/printQueue'
import { terminalHeartbeat } from '../heartbeat/terminalHeartbeat'
import { syncOfflineSales } from '../queue/offlineQueue'
import { onTillLine, onTillMessage } from './tillLine'

/**
 * Does what others ask of this till: the back office has it send at once what waits, and the backend has it print on the
 * printers that it reaches. Returns what ends it.
 */
export function followCommands(branchId: string): () => void {
  const print = (printerId?: unknown) => {
    // What a kiosk prints is its own vouchers.
    if (!isKiosk()) void printQueue.answerCall(branchId, printerId)
  }
  const stopListening = onTillMessage('commands', async (event, payload) => {
    if (event === 'print-now') print((payload as { printerId?: unknown } | null)?.printerId)
    if (event !== 'sync-now') return
    // Somebody was hired, dismissed or got another PIN. What waits to be sent may take long.
    syncOfflineWaiterRoster(branchId).catch((error) => console.error('[pos-cmd] roster not read', error))
    try {
      await syncOfflineSales()
      await terminalHeartbeat.beatNow()
    } catch (error) {
      console.error('[pos-cmd] sync-now failed', error)
    }
  })
  // It was deaf until then.
  const stopWaiting = onTillLine(print)
  return () => {
    stopListening()
    stopWaiting()
  }
}
