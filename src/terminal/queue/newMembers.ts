import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { ServerFunctionError } from '@/core/serverFunctions'
import type { Row } from '@/core/writes'
import { notePending } from '@/device/queue/pendingHint'
import type { SyncCounts } from '@/device/queue/queueRecords'
import {
  MAX_SYNC_ATTEMPTS,
  type PendingQueueItem,
  type QueuedMember,
  readQueue,
} from '@/device/queue/queueRecords'
import { isNoConnection, REQUEST_LIMIT_MS } from '@/device/queue/uploadErrors'
import { getTerminalAuth } from '@/device/terminalAuth'
import { type ActionFields, askForBranch } from '@/device/terminalProxy'
import { randomText } from '@/shared/ids'

/** Who joins gives a name and a number; both are needed to find him again. */
export interface NewMember {
  name: string
  phone: string
  email: string | null
}

const isNewMember = (record: PendingQueueItem): record is QueuedMember => record.kind === 'new_member'

const isLocalId = (id: string | null | undefined): id is string => Boolean(id?.startsWith('local-'))

/** Throws when the device doesn't take it: the member would be told that he has joined. */
export async function queueNewMember(
  place: Pick<QueuedMember, 'customer_id' | 'branch_id' | 'terminal_id'>,
  member: NewMember,
): Promise<QueuedMember> {
  const record: QueuedMember = {
    ...place,
    id: `local-${Date.now()}-${randomText(6)}`,
    kind: 'new_member',
    member,
    patron: null,
    attempts: 0,
    created_at: new Date().toISOString(),
  }
  await offlineStorage.set(STORES.PENDING_SALES, record)
  notePending()
  return record
}

export async function readNewMembers(tenantId: string): Promise<QueuedMember[]> {
  return (await readQueue()).filter(isNewMember).filter((record) => record.customer_id === tenantId)
}

/** Runs under the lock of all uploads, before the sales: they name the member by the id that he has here. */
export async function syncNewMembers(): Promise<SyncCounts> {
  const counts: SyncCounts = { synced: 0, failed: 0 }
  for (const record of (await readQueue()).filter(isNewMember)) {
    if (record.synced) continue
    try {
      await upload(record)
      counts.synced++
    } catch (error) {
      counts.failed++
      await noteFailure(record, error as Error)
      // Without a line each of the others would wait for its time limit.
      if (isNoConnection(error)) break
    }
  }
  await forgetSettled()
  return counts
}

async function upload(record: QueuedMember): Promise<Row<'patrons'>> {
  const patron = await register(record)
  await offlineStorage.update<QueuedMember>(
    STORES.PENDING_SALES,
    [record.id],
    (current) => current && { ...current, patron, synced: true, last_error: null },
  )
  return patron
}

/** Whoever has the number already, from an attempt without an answer or from another shop, is the member. */
async function register({ branch_id: branchId, terminal_id: terminalId, member }: QueuedMember) {
  const terminalAuth = getTerminalAuth({ madeAt: { terminalId, branchId } })
  try {
    const options = { fallback: 'member not registered', timeoutMs: REQUEST_LIMIT_MS }
    return (await askForBranch('register_patron', branchId, terminalAuth, { ...member }, options)).patron
  } catch (error) {
    const known = error instanceof ServerFunctionError && error.reply.code === '23505' && error.reply.patron
    if (known) return known as Row<'patrons'>
    throw error
  }
}

async function noteFailure(record: QueuedMember, error: Error): Promise<void> {
  console.warn('[offlineQueue] new member not uploaded', record.id, error.message)
  // A line that breaks is no fault of the member, and isn't counted against him.
  const attempts = isNoConnection(error) ? 0 : 1
  await offlineStorage.update<QueuedMember>(
    STORES.PENDING_SALES,
    [record.id],
    (current) =>
      current && {
        ...current,
        attempts: current.attempts + attempts,
        last_error: error.message || 'sync failed',
      },
  )
}

/** A sale that is still on the screen may name the member by his id here. */
const KEPT_MS = 24 * 60 * 60 * 1000

async function forgetSettled(): Promise<void> {
  const queue = await readQueue()
  const isOld = ({ created_at }: QueuedMember) => Date.now() - Date.parse(created_at) > KEPT_MS
  const old = queue.filter(isNewMember).filter((record) => record.synced && isOld(record))
  if (old.length === 0) return
  const others = JSON.stringify(queue.filter((record) => !isNewMember(record)))
  const settled = old.map(({ id }) => id).filter((id) => !others.includes(id))
  await offlineStorage.update(STORES.PENDING_SALES, settled, () => null)
}

/**
 * The backend's id of each member who registered on this device; null while he is on his way. One who is refused again
 * and again is left out: what he bought must arrive all the same.
 */
export type MemberIds = Map<string, string | null>

export const mapMemberIds = (queue: readonly PendingQueueItem[]): MemberIds =>
  new Map(
    queue
      .filter(isNewMember)
      .flatMap(({ id, patron, attempts }) =>
        patron || attempts < MAX_SYNC_ATTEMPTS ? [[id, patron?.id ?? null] as const] : [],
      ),
  )

type NamesMember = Pick<ActionFields<'sync_sale'>['item'], 'sale' | 'loyalty'>

/** Whether the sale has to wait until its member has been registered. */
export const waitsForMember = ({ sale }: NamesMember, members: MemberIds) =>
  members.get(sale.patron_id ?? '') === null

/** The sale as the backend takes it, with its points under the member's own id. */
export function withMemberId<Sale extends NamesMember>(item: Sale, members: MemberIds): Sale {
  const { sale, loyalty } = item
  if (!isLocalId(sale.patron_id)) return item
  const patron_id = members.get(sale.patron_id) ?? null
  return {
    ...item,
    sale: { ...sale, patron_id },
    loyalty: loyalty && patron_id ? { ...loyalty, patron_id } : null,
  }
}

/** For a sale that is sent at once: its member may have joined a minute ago, when there was no line. */
export async function registerMemberOf<Sale extends NamesMember>(item: Sale): Promise<Sale> {
  const id = item.sale.patron_id
  if (!isLocalId(id)) return item
  const record = await offlineStorage.get<QueuedMember>(STORES.PENDING_SALES, id)
  const patron = record && (record.patron ?? (await upload(record)))
  return withMemberId(item, new Map(patron ? [[id, patron.id]] : []))
}
