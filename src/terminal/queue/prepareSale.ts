import { lastStaffId } from '@/device/lastStaff'
import { type QueuedSale, type SessionIds, sanitiseHdcIds } from '@/device/queue/queueRecords'
import { UnsendableError } from '@/device/queue/uploadErrors'
import { readOfflineSale } from '@/sale/offlineSale'
import { type MemberIds, withMemberId } from './newMembers'

/** Who made a sale, else who signed in last at the till of its branch. */
export const resolveSaleStaffId = (
  branchId: string | null | undefined,
  userId: string | null | undefined,
): string | null => userId || lastStaffId(branchId)

/** The sale as the backend takes it. Throws when it can't be sent as it is. */
export function prepareQueuedSaleForSync(
  record: QueuedSale,
  sessions: SessionIds,
  members: MemberIds,
): QueuedSale {
  if (record.sale_items.length === 0 && !record.discarded) {
    throw new UnsendableError(
      'Refused to sync sale with zero line items — item payload missing (needs review).',
    )
  }
  const current = withMemberId(readOfflineSale(record), members)
  const { branch_id, user_id, waiter_id, cash_session_id } = current.sale
  const staffId = resolveSaleStaffId(branch_id, user_id)
  if (!staffId && !record.discarded) throw new Error('Staff PIN required before syncing sale')
  return {
    ...current,
    sale: {
      ...sanitiseHdcIds(current.sale),
      user_id: staffId,
      waiter_id: waiter_id || staffId,
      cash_session_id: sessions.get(cash_session_id ?? '') ?? cash_session_id,
    },
    tip: current.tip && { ...current.tip, waiter_id: current.tip.waiter_id || staffId },
  }
}
