/*
 * Remembers the active waiter's id when the roster names him as gone, then checks again at each
 * change of till or cart until the till is free. Only then is he signed out.
 */
import { onStaffLeft } from '@/device/staff/syncRoster'
import { notify } from '@/ui/layers/toast'
import { isFree } from '../../cash-up/dayEnd'
import type { Till } from '../till'

/** Whoever was dismissed serves the customer before him to the end. Then the till asks who is there. */
export function signOutWhoLeft(till: Till): () => void {
  // Null means nobody is waiting to be signed out.
  let leaverId: string | null = null
  const look = () => {
    const { activeWaiter } = till.read().staff
    if (!leaverId) return
    // Another waiter, or none, is active by now: the sign-out has settled itself.
    if (activeWaiter?.id !== leaverId) {
      leaverId = null
    } else if (isFree(till)) {
      leaverId = null
      till.change('staff', { activeWaiter: null, launcherOverlayOpen: true })
      notify.info(`${activeWaiter.full_name ?? 'This person'} no longer signs in at this branch.`)
    }
  }
  const ends = [
    onStaffLeft((userIds) => {
      const { activeWaiter } = till.read().staff
      if (activeWaiter && userIds.has(activeWaiter.id)) leaverId = activeWaiter.id
      look()
    }),
    till.subscribe(look),
    till.cart.subscribe(look),
  ]
  return () => {
    for (const end of ends) end()
  }
}
