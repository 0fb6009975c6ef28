import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { SalesHistory } from './history/cachedSales'

type ReconciliationRow = SalesHistory['reconciliations'][number]

/** A cash-up as this device remembers it. One that waits here stands under the id that it was given here. */
export interface CachedReconciliation extends Partial<Omit<ReconciliationRow, 'id' | 'branch_id'>> {
  id: string
  branch_id: string
  pending: boolean
}

/** Keeps cash-ups that the backend sent, each in the place of the copy made here: both would count the drawer twice. */
export async function storePulledReconciliations(rows: readonly ReconciliationRow[]): Promise<void> {
  const byId = new Map(
    rows.map((row): [IDBValidKey, CachedReconciliation] => [
      row.id,
      { ...row, created_at: row.reconciled_at ?? row.created_at, pending: false },
    ]),
  )
  const ownCopies = rows.flatMap(({ id, client_recon_id }) =>
    client_recon_id && client_recon_id !== id ? [client_recon_id] : [],
  )
  await offlineStorage.update<CachedReconciliation>(
    STORES.CASH_RECON_CACHE,
    [...byId.keys(), ...ownCopies],
    (current, key) => byId.get(key) ?? (current && null),
  )
}
