import { TriangleAlert } from 'lucide-react'
import { OFFLINE_DB_NAME, ONLY_COPY, offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { mayReloadNow } from '@/core/serviceWorker/offlineCopy'
import { CRED_KEYS } from '@/core/shell/shellCreds'
import type { Approver } from '@/device/staff/managerOverride'
import { storedKeys } from '@/shared/stored'
import { DEVICE_DATABASE } from '@/terminal/credentials/deviceKey'
import { allowedBy, WAITING_AUDITS } from '@/terminal/session/posAudit'
import { notify } from '@/ui/layers/toast'
import { AUTOSAVE_KEY } from '../selling/autosave'
import type { Till } from '../till'
import { auditAtTill } from '../tillAudit'

/** Who this terminal is, and what exists nowhere but on it. */
const KEPT: readonly string[] = [
  ...CRED_KEYS,
  'pos_waiter_session',
  'pos_waiter_code',
  'pos_active_waiter',
  'tillora.emergencyOfflineSales',
  'tillora.offline.pendingHint',
  'pending_account_charges_v1',
  'tillora.heldOrderRecalls',
  'tillora.printQueue.printed',
  WAITING_AUDITS,
]
/** The backend's sign-in; second copies of what waits; the numbers that offline orders have had today; the shift that is open; captured days. */
const KEPT_PREFIXES = [
  'sb-',
  'tillora.copy.',
  'tillora.offlineOrderCounter.',
  'tillora.openCashSession.',
  'tillora.hdc.',
]

const isKept = (key: string) =>
  KEPT.includes(key) || key.includes('-auth-token') || KEPT_PREFIXES.some((prefix) => key.startsWith(prefix))

/**
 * Without a line nothing can be fetched again, and a till that knows neither people nor goods is shut until it is back:
 * then only what the till has made of itself goes.
 */
const isClearedOffline = (key: string) => key.startsWith(AUTOSAVE_KEY) || key === 'terminal_settings_v2'

const RELOAD_AFTER_MS = 400

/** Null for a reset that was confirmed by typing, because no PIN could be checked. */
export async function hardResetTerminal(till: Till, manager: Approver | null): Promise<void> {
  const isReadable = await isQueueReadable()
  if (!isReadable && !(await till.ask('damagedStore'))) return
  audit(till, manager)
  till.change('screen', { leavingTill: true })
  // The page writes down what stands in it with its last breath.
  till.cart.clearCart()
  const isOffline = !navigator.onLine
  try {
    const isCleared = (key: string) => (isOffline ? isClearedOffline(key) : !isKept(key))
    // One by one: another window may be writing a sale down at this moment.
    for (const key of storedKeys().filter(isCleared)) localStorage.removeItem(key)
    sessionStorage.clear()
    if (!isOffline || !isReadable) await emptyDatabases(isReadable)
  } catch (error) {
    console.error('Hard reset cleanup failed', error)
  }
  notify.success('Terminal hard reset — reloading…')
  setTimeout(() => window.location.reload(), RELOAD_AFTER_MS)
}

async function isQueueReadable(): Promise<boolean> {
  try {
    await Promise.all([...ONLY_COPY].map((store) => offlineStorage.getAll(store)))
    return true
  } catch (error) {
    console.error('[POS] What waits on this terminal can not be read:', error)
    return false
  }
}

/**
 * What can be fetched again goes. Sales and whatever else waits to be sent stay in their places; only a database that
 * can't be read at all is deleted, and somebody has agreed to that.
 */
async function emptyDatabases(isReadable: boolean): Promise<void> {
  if (isReadable) {
    const caches = Object.values(STORES).filter((store) => !ONLY_COPY.has(store))
    await Promise.allSettled(caches.map((store) => offlineStorage.clear(store)))
  }
  const databases = (await indexedDB.databases?.().catch(() => [])) ?? []
  for (const { name } of databases) {
    const isNeeded = name === DEVICE_DATABASE || (isReadable && name === OFFLINE_DB_NAME)
    if (name && !isNeeded) indexedDB.deleteDatabase(name)
  }
}

function audit(till: Till, manager: Approver | null): void {
  auditAtTill(till, {
    actionType: 'pos_hard_reset',
    context: 'pos_header',
    override: manager ? allowedBy(manager, 'manage_terminals') : { method: 'offline_typed_confirm' },
    extra: { online: navigator.onLine },
  })
}

/** The header's reset. Offline the manager's word is a typed one. */
export async function requestHardReset(till: Till): Promise<void> {
  if (!(await mayReloadNow())) return
  if (!navigator.onLine) {
    if (await till.ask('offlineHardReset')) await hardResetTerminal(till, null)
    return
  }
  const manager = await till.ask('managerOverride', {
    permission: 'manage_terminals',
    title: 'Hard Reset Terminal',
    icon: TriangleAlert,
    description:
      'This clears the current cart and local cache, then reloads the terminal. Sales that wait to be sent are kept. Use only when the till is stuck or behaving incorrectly. A manager PIN is required.',
  })
  if (manager) await hardResetTerminal(till, manager)
}
