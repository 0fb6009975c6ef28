import type { SignedInStaff } from '@/sale/saleSnapshot'
import type { Till } from '../till'

/** What the till does between two sign-ins is theirs who signed in last. The code itself is never kept. */
export function rememberLastStaff(till: Till, staff: SignedInStaff): void {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return
  try {
    const record = { id: staff.id, fullName: staff.full_name, rememberedAt: new Date().toISOString() }
    localStorage.setItem(`tillora.lastStaff.${branchId}`, JSON.stringify(record))
  } catch {
    // The till knows it until it is closed.
  }
}

/** Whoever signs in at the launcher serves from now on, and finds the till open. */
export function signInAtTill(till: Till, staff: SignedInStaff): void {
  rememberLastStaff(till, staff)
  till.change('staff', {
    activeWaiter: staff,
    staffSessionStarted: true,
    launcherOverlayOpen: false,
    welcomeCounter: till.read().staff.welcomeCounter + 1,
  })
}
