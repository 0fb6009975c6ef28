import { forgetWhoSetsUp, whoSetsUp } from '@/frame/onboarding/whoSetsUp'
import { notify } from '@/ui/layers/toast'
import { returnToSetup } from '../till/gates/exits'
import type { Till } from '../till/till'

/** Somebody may be counting the change when it appears. */
const OFFERED_FOR_MS = 20_000

/**
 * Offers the way back to whoever is setting the company up and has opened the till for a first sale. A waiter who sells first
 * is offered nothing: the set-up is not theirs. It asks for a sign-in, for nobody is signed in on a till.
 */
export function offerSetup(till: Till): void {
  const owner = whoSetsUp()
  if (!owner || till.read().staff.activeWaiter?.id !== owner) return
  forgetWhoSetsUp()
  notify.success('First sale done!', {
    description: 'The other steps of your set-up are waiting.',
    duration: OFFERED_FOR_MS,
    action: { label: 'Back to Setup', onClick: () => void returnToSetup(till) },
  })
}
