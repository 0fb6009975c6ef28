import { backendClient } from '@/core/backendClient'
import type { Update } from '@/core/writes'

/** The steps that the screens tick off where the work is done. */
type WorkStep = 'add_staff' | 'add_product' | 'add_stock' | 'configure_payments' | 'make_first_sale'

/** Callers don't wait for it, and it never fails them: a tick is not worth their work. */
export async function markOnboardingStep(userId: string, step: WorkStep): Promise<void> {
  try {
    const done: Update<'signup_onboarding_checklist'> = { [step]: true }
    await backendClient.from('signup_onboarding_checklist').update(done).eq('user_id', userId)
  } catch (error) {
    console.error('Could not mark onboarding step:', step, error)
  }
}

/** False when it can't be read: a broken line never sends a till back to its set-up. */
export async function isOnboardingInProgress(userId: string): Promise<boolean> {
  try {
    const { data } = await backendClient
      .from('signup_onboarding_checklist')
      .select('completed_at')
      .eq('user_id', userId)
      .maybeSingle()
    return data !== null && data.completed_at === null
  } catch {
    return false
  }
}
