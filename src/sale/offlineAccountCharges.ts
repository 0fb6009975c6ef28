import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { roundCents } from '@/shared/money'
import { storedList } from '@/shared/stored'
import { type AccountCharge, type ChargeAccountViaProxy, chargeAccountOnline } from './accountCharge'

const STORAGE_KEY = 'pending_account_charges_v1'

/** A charge that has been sent is kept this long, so that the sync centre can show what became of it. */
const SENT_KEPT_MS = 7 * 86_400_000

/** The goods are gone: the charge is tried until the account takes it. */
export interface AccountChargeQueueEntry {
  client_charge_id: string
  account_id: string
  patron_id: string
  branch_id: string
  customer_id: string | null
  amount: number
  sale_client_id: string
  description: string
  created_by: string | null
  created_at: string
  status: 'pending' | 'sent'
  attempts: number
  last_error?: string
}

const readEntries = () => storedList<AccountChargeQueueEntry>(STORAGE_KEY)

const writeEntries = (entries: AccountChargeQueueEntry[]) =>
  localStorage.setItem(STORAGE_KEY, JSON.stringify(entries))

/*
 * Browsers write local storage down once a minute when it changes often: after a power cut the sale would arrive and
 * nobody be charged for it. So a charge that waits lies in the device's database too.
 */
const COPY = 'account_charge'

type Copy = AccountChargeQueueEntry & { id: string; entity_type: typeof COPY }

/** Brings back what a power cut has taken out of the list. A charge that was made meanwhile is known by its id. */
export async function restoreAccountCharges(): Promise<void> {
  try {
    const events = await offlineStorage.getAll<Copy>(STORES.SYNC_EVENTS)
    const entries = readEntries()
    const known = new Set(entries.map(({ client_charge_id }) => client_charge_id))
    const lost = events
      .filter(({ entity_type, client_charge_id }) => entity_type === COPY && !known.has(client_charge_id))
      .map(({ id, entity_type, ...entry }) => entry)
    if (lost.length > 0) writeEntries([...entries, ...lost])
  } catch (error) {
    console.warn('[accountCharges] copies not read:', error)
  }
}

/** Throws when the device can't keep the charge: the sale must not go ahead as if it had been charged. */
export function queueAccountCharge(
  charge: AccountCharge,
  patron: { patronId: string; tenantId: string | null },
): void {
  const entries = readEntries()
  if (entries.some((known) => known.client_charge_id === charge.clientChargeId)) return
  const entry: AccountChargeQueueEntry = {
    client_charge_id: charge.clientChargeId,
    account_id: charge.accountId,
    patron_id: patron.patronId,
    branch_id: charge.branchId,
    customer_id: patron.tenantId,
    amount: charge.amount,
    sale_client_id: charge.saleClientId,
    description: charge.description,
    created_by: charge.createdBy,
    created_at: new Date().toISOString(),
    status: 'pending',
    attempts: 0,
  }
  writeEntries([...entries, entry])
  const copy: Copy = { ...entry, id: entry.client_charge_id, entity_type: COPY }
  offlineStorage
    .set(STORES.SYNC_EVENTS, copy)
    .catch((error) => console.warn('[accountCharges] no copy kept:', error))
}

/** What still has to be charged, with the last error of each, for the till's summary and the sync centre. */
export const pendingAccountCharges = () => readEntries().filter((entry) => entry.status === 'pending')

/** What the account owes beyond the balance that the backend last told, without the charge that is being made. */
export const queuedFor = (accountId: string, exceptChargeId: string) =>
  roundCents(
    pendingAccountCharges()
      .filter((entry) => entry.account_id === accountId && entry.client_charge_id !== exceptChargeId)
      .reduce((sum, entry) => sum + entry.amount, 0),
  )

/** Reads the list anew: while a charge was on its way, the till may have queued another. */
function updateEntry(id: string, changes: Partial<AccountChargeQueueEntry>): void {
  writeEntries(
    readEntries().map((entry) => (entry.client_charge_id === id ? { ...entry, ...changes } : entry)),
  )
}

export async function syncPendingAccountCharges(
  viaProxy: ChargeAccountViaProxy,
): Promise<{ sent: number; failed: number }> {
  await restoreAccountCharges()
  const counts = { sent: 0, failed: 0 }
  for (const entry of pendingAccountCharges()) {
    const id = entry.client_charge_id
    try {
      const charge = {
        clientChargeId: id,
        saleClientId: entry.sale_client_id,
        accountId: entry.account_id,
        branchId: entry.branch_id,
        amount: entry.amount,
        description: entry.description,
        createdBy: entry.created_by,
      }
      await chargeAccountOnline(charge, viaProxy)
      updateEntry(id, { status: 'sent', last_error: undefined })
      await offlineStorage.delete(STORES.SYNC_EVENTS, id).catch(() => {})
      counts.sent++
    } catch (error) {
      updateEntry(id, { attempts: entry.attempts + 1, last_error: (error as Error).message })
      counts.failed++
    }
  }
  const oldest = Date.now() - SENT_KEPT_MS
  writeEntries(
    readEntries().filter((entry) => entry.status === 'pending' || Date.parse(entry.created_at) >= oldest),
  )
  return counts
}
