import { lastStaff } from '@/device/lastStaff'
import type { Till } from '../till/till'

/** Who counts: whoever stands at the till, or signed in last where the launcher covers it. */
export function staffAtTill(till: Till): { id: string | null; name: string | null } {
  const { place, staff } = till.read()
  if (staff.activeWaiter) return { id: staff.activeWaiter.id, name: staff.activeWaiter.full_name }
  const last = lastStaff(place.session?.branch_id)
  return { id: last?.id ?? place.userId ?? place.session?.user_id ?? null, name: last?.fullName ?? null }
}
