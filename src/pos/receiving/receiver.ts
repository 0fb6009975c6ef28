import { askAtTill } from '@/device/terminalProxy'

export interface Receiver {
  id: string
  name: string
}

/** Whoever has this code and may receive goods here. Null for everybody else. */
export async function findReceiver(branchId: string, code: string): Promise<Receiver | null> {
  const { staff } = await askAtTill('lookup_waiter_by_code', branchId, { code })
  if (!staff) return null
  const request = { userId: staff.id, permission: 'edit_goods_received' }
  const { allowed } = await askAtTill('check_staff_permission', branchId, request)
  return allowed ? { id: staff.id, name: staff.full_name || 'Staff' } : null
}
