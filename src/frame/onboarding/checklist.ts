import type { User } from '@supabase/supabase-js'
import { backendClient } from '@/core/backendClient'
import { type Row, reachedRow, type Update } from '@/core/writes'
import { tabPath } from '../tabs/officePage'

type Checklist = Row<'signup_onboarding_checklist'>

/** A new company's way to its first sale. The screens tick a step off where its work is done. */
export const ONBOARDING_STEPS = [
  {
    key: 'add_product',
    label: 'Add Your First Product',
    auditLabel: 'Add a product',
    description: 'Set up your menu or product catalogue',
    target: tabPath('products'),
  },
  {
    key: 'add_staff',
    label: 'Invite Your Team',
    auditLabel: 'Add a staff member',
    description: 'Add staff members and assign roles',
    target: tabPath('users'),
    notNeeded: 'Solo operator — no team needed',
  },
  {
    key: 'configure_payments',
    label: 'Configure Payments',
    auditLabel: 'Configure payments',
    description: 'Set up payment methods and terminals',
    target: tabPath('terminals'),
    notNeeded: 'Cash-only business',
  },
  {
    key: 'add_stock',
    label: 'Add Stock Levels',
    auditLabel: 'Add stock',
    description: 'Set initial stock quantities',
    target: tabPath('stock'),
    notNeeded: 'Will set up stock later',
  },
  {
    key: 'make_first_sale',
    label: 'Make Your First Sale',
    auditLabel: 'Make your first sale',
    description: 'Process a test transaction on the POS',
    target: '/pos',
  },
  {
    key: 'watch_setup_video',
    label: 'Watch Setup Video',
    auditLabel: 'Watch the setup video',
    description: 'Quick overview of Tillora',
    notNeeded: 'Will watch later',
  },
] as const satisfies readonly {
  key: keyof Checklist
  label: string
  auditLabel: string
  description: string
  /** The page where it is done. Without one, it is done in the checklist itself. */
  target?: string
  notNeeded?: string
}[]

export type OnboardingStep = (typeof ONBOARDING_STEPS)[number]
export type StepKey = OnboardingStep['key']

export async function readChecklist(userId: string): Promise<Checklist | null> {
  const { data } = await backendClient
    .from('signup_onboarding_checklist')
    .select('*')
    .eq('user_id', userId)
    .maybeSingle()
    .throwOnError()
  return data
}

/** A till has nobody signed in who could tick off the first sale, so it is looked for where the list is read. */
export async function withFirstSale(checklist: Checklist | null): Promise<Checklist | null> {
  if (!checklist?.tenant_id || checklist.make_first_sale) return checklist
  const { data: sold } = await backendClient
    .from('sales')
    .select('id, branches!inner(customer_id)')
    .eq('branches.customer_id', checklist.tenant_id)
    .eq('payment_status', 'completed')
    .limit(1)
    .throwOnError()
  if (sold.length === 0) return checklist
  await markOnboardingStep(checklist.user_id, 'make_first_sale')
  return { ...checklist, make_first_sale: true }
}

export const openSteps = (checklist: Pick<Checklist, StepKey> | null): readonly OnboardingStep[] =>
  ONBOARDING_STEPS.filter(({ key }) => !checklist?.[key])

type Changes = Update<'signup_onboarding_checklist'>

export async function updateChecklist(userId: string, changes: Changes): Promise<void> {
  reachedRow(await writeChecklist(userId, changes))
}

async function writeChecklist(userId: string, changes: Changes) {
  const { data } = await backendClient
    .from('signup_onboarding_checklist')
    .update(changes)
    .eq('user_id', userId)
    .select('id')
    .throwOnError()
  return data
}

/** Ends the set-up for good, and notes how far it came. */
export async function finishOnboarding(
  user: User,
  checklist: Checklist,
  action: 'finished' | 'dismissed',
): Promise<void> {
  await updateChecklist(user.id, { completed_at: new Date().toISOString() })
  const remaining = openSteps(checklist)
  const { error } = await backendClient.from('onboarding_completion_audit').insert({
    user_id: user.id,
    tenant_id: checklist.tenant_id,
    user_email: user.email,
    user_full_name: user.user_metadata.full_name ?? null,
    action,
    completed_steps: ONBOARDING_STEPS.length - remaining.length,
    total_steps: ONBOARDING_STEPS.length,
    remaining_steps: remaining.map(({ auditLabel }) => auditLabel),
    source: 'dashboard_widget',
    user_agent: navigator.userAgent,
  })
  if (error) console.error('Failed to write onboarding audit entry:', error)
}

/** Callers don't wait for it, and it never fails them: a tick is not worth their work. */
export async function markOnboardingStep(userId: string, step: StepKey): Promise<void> {
  try {
    // Only who signed the company up has a checklist.
    await writeChecklist(userId, { [step]: true })
  } catch (error) {
    console.error('Could not mark onboarding step:', step, error)
  }
}

/** Whether a till stands ready for the first sale; null for who works at no company. */
export async function hasActiveTerminal(userId: string): Promise<boolean | null> {
  const { data: assignments } = await backendClient
    .from('user_assignments')
    .select('customer_id')
    .eq('user_id', userId)
    .limit(1)
    .throwOnError()
  if (!assignments[0]) return null
  const { data: terminals } = await backendClient
    .from('terminals')
    .select('id, branches!inner(customer_id)')
    .eq('branches.customer_id', assignments[0].customer_id)
    .eq('is_active', true)
    .limit(1)
    .throwOnError()
  return terminals.length > 0
}
