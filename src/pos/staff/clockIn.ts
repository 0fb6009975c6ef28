import { queryClient } from '@/core/routes/queryClient'
import type { SignedInStaff } from '@/sale/saleSnapshot'
import { attend, isRegisteredTerminal, ON_SHIFT } from '@/terminal/attendance/staffClock'
import { notify } from '@/ui/layers/toast'

/** Whoever opens the till has begun to work. A clock that doesn't answer never keeps anybody from selling. */
export async function clockIn({ full_name, waiter_code }: SignedInStaff): Promise<void> {
  if (!waiter_code || !isRegisteredTerminal() || !navigator.onLine) {
    console.info('[POS] Auto clock-in skipped: no connection, or not a registered terminal')
    return
  }
  try {
    const { result, onShift } = await attend({ code: waiter_code, direction: 'in' })
    queryClient.setQueryData(ON_SHIFT, onShift)
    if (result?.outcome === 'clocked_in') notify.success(`${full_name} clocked in`)
    if (result?.outcome === 'already_clocked_in') notify.info(`${full_name} already clocked in`)
  } catch (error) {
    console.warn('Auto clock-in failed:', error)
  }
}
