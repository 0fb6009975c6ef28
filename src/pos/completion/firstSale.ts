import { markOnboardingStep, readChecklist } from '@/backoffice/onboarding/checklist'
import { isInstalledTerminal } from '@/core/shell/platform'
import { notify } from '@/ui/toast'
import { exitTillFullscreen } from '../till/fullscreen'
import type { Till } from '../till/till'

const LEAVE_AFTER_MS = 2000

/** Whoever has no first sale to make is asked about once a page. */
const settled = new Set<string>()

/**
 * Ticks the first sale off for who is setting a company up, and leads back to the other steps. Later sales are trade:
 * nobody is taken away from those, however much of the set-up is left.
 */
export async function noteFirstSale(till: Till): Promise<void> {
  const { userId } = till.read().place
  if (!userId || settled.has(userId) || !navigator.onLine) return
  try {
    const checklist = await readChecklist(userId)
    settled.add(userId)
    if (!checklist || checklist.make_first_sale) return
    void markOnboardingStep(userId, 'make_first_sale')
    if (checklist.completed_at || isInstalledTerminal()) return
  } catch (error) {
    console.warn('[POS] First sale not ticked off:', error)
    return
  }
  notify.success('🎉 First sale done! Returning to setup…')
  setTimeout(() => void returnToSetup(till), LEAVE_AFTER_MS)
}

async function returnToSetup(till: Till): Promise<void> {
  // The next customer is being served.
  if (till.cart.readCart().lines.length > 0) return
  till.change('screen', { leavingTill: true })
  await exitTillFullscreen(till)
  till.goTo('/onboarding')
}
