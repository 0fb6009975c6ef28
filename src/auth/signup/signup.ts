/*
 * Holds the data of the sign-up and its exchange with the server. The wizard's steps edit one
 * SignupForm; readPlans supplies what can be chosen, sendLead tells the sales team, and
 * checkSignupMatch looks for a company that exists already. At the end signupRequest joins the
 * form, the decision and the consents into one request, and the function from newSignup sends it
 * under an id that stays the same for a repeated try.
 */
import { backendClient } from '@/core/backendClient'
import { callServerFunction, type FunctionInput, type FunctionReply } from '@/core/serverFunctions'
import { ACCEPTED_DOCUMENTS } from '@/core/site/acceptedDocuments'
import { newId } from '@/shared/ids'
import { type BillingCycle, type PlanOffer, signUpOffer } from '@/shared/planOffer'

export interface SignupForm {
  full_name: string
  email: string
  phone: string
  password: string
  business_name: string
  business_type: string
  expected_store_count: string
  country: string
  currency: string
  selected_plan: string
  billing_cycle: BillingCycle
}

/**
 * The defaults describe a served customer with a plan chosen, so whoever leaves country, currency
 * and plan alone passes those checks.
 */
export const EMPTY_FORM: SignupForm = {
  full_name: '',
  email: '',
  phone: '',
  password: '',
  business_name: '',
  business_type: '',
  expected_store_count: '1',
  country: 'ZA',
  currency: 'ZAR',
  selected_plan: 'build',
  billing_cycle: 'monthly',
}

export interface StepProps {
  form: SignupForm
  onChange: (changes: Partial<SignupForm>) => void
}

export const SHORTEST_PASSWORD = 6

export const BUSINESS_TYPES = [
  { value: 'restaurant', label: 'Restaurant' },
  { value: 'cafe', label: 'Café / Coffee Shop' },
  { value: 'bar', label: 'Bar / Pub' },
  { value: 'fast_food', label: 'Fast Food / QSR' },
  { value: 'bakery', label: 'Bakery' },
  { value: 'food_truck', label: 'Food Truck' },
  { value: 'franchise', label: 'Franchise' },
  { value: 'retail', label: 'Retail' },
  { value: 'other', label: 'Other' },
]

/**
 * The values are strings for the select field, and signupRequest turns them into numbers: "4-10
 * Stores" goes out as 5.
 */
export const STORE_COUNTS = [
  { value: '1', label: '1 Store' },
  { value: '2', label: '2-3 Stores' },
  { value: '5', label: '4-10 Stores' },
  { value: '10', label: '10+ Stores' },
]

export const COUNTRIES = [
  { value: 'ZA', label: 'South Africa' },
  { value: 'NG', label: 'Nigeria' },
  { value: 'KE', label: 'Kenya' },
  { value: 'GH', label: 'Ghana' },
  { value: 'OTHER', label: 'Other' },
]

export const CURRENCIES = [
  { value: 'ZAR', label: 'ZAR (R)' },
  { value: 'USD', label: 'USD ($)' },
  { value: 'NGN', label: 'NGN (₦)' },
  { value: 'KES', label: 'KES (KSh)' },
]

/** Prices, VAT and receipts are South African. */
export const isServed = ({ country, currency }: SignupForm): boolean => country === 'ZA' && currency === 'ZAR'

export interface Plan {
  slug: string
  name: string
  offerFor: (cycle: BillingCycle) => PlanOffer
}

/** What a newcomer can choose by himself: the rest is agreed with each company. */
export async function readPlans(): Promise<Plan[]> {
  const { data } = await backendClient
    .from('subscription_plans')
    .select('id, name, slug, monthly_price, yearly_price, is_active, is_hidden')
    .order('monthly_price')
    .throwOnError()
  // A plan without a monthly offer at sign-up is left out altogether.
  return data
    .filter((plan) => signUpOffer(plan, 'monthly'))
    .map((plan) => ({
      slug: plan.slug!,
      name: plan.name,
      // The filter has looked at the monthly offer only. The assertion takes it that such a plan
      // has an offer for the other cycle as well.
      offerFor: (cycle) => signUpOffer(plan, cycle)!,
    }))
}

/** Tells the sales team of somebody who may need help on his way. */
export async function sendLead(form: SignupForm, message = ''): Promise<void> {
  await callServerFunction('send-lead', {
    lead_type: 'partial_signup',
    name: form.full_name,
    email: form.email.trim(),
    phone: form.phone,
    company: form.business_name,
    business_type: form.business_type || 'Partial Signup',
    message,
  })
}

export type SignupMatch = FunctionReply<'check-signup-match'>['possible_matches'][number]

/** The company that the person may have already. Without an answer he goes on as if there were none. */
export async function checkSignupMatch({ email, phone }: SignupForm): Promise<SignupMatch | null> {
  try {
    const { possible_matches } = await callServerFunction('check-signup-match', {
      email: email.trim(),
      mobile: phone,
    })
    // Only the first match is put before the person, and an empty list counts as none.
    return possible_matches[0] ?? null
  } catch (error) {
    console.error('Match check failed (non-blocking):', error)
    return null
  }
}

export type MatchDecision = NonNullable<FunctionInput<'direct-signup'>['match_decision']>

export interface Decision {
  match_decision: MatchDecision
  match_notes: string
}

/**
 * The order of the spreads matters: the trimmed address and the numeric store count must come
 * after the form to replace its raw values. A null decision adds no fields. The accepted_ fields
 * are fixed to true, so call this only once the person has agreed to all four documents.
 */
export function signupRequest(
  form: SignupForm,
  decision: Decision | null,
  marketing_consent: boolean,
): FunctionInput<'direct-signup'> {
  const { terms, popia, indemnity, cpa, marketing } = ACCEPTED_DOCUMENTS
  return {
    ...form,
    ...decision,
    email: form.email.trim(),
    expected_store_count: Number(form.expected_store_count),
    accepted_terms: true,
    terms_version: terms.version,
    accepted_popia: true,
    popia_version: popia.version,
    accepted_indemnity: true,
    indemnity_version: indemnity.version,
    accepted_cpa: true,
    cpa_version: cpa.version,
    marketing_consent,
    marketing_consent_version: marketing.version,
  }
}

/**
 * Opens companies, each once: after a lost answer the same entries go out under the same id. Changed ones are a sign-up of
 * their own, which takes the place of the first.
 */
export function newSignup() {
  let last = { entries: '', id: '' }
  return async (request: FunctionInput<'direct-signup'>): Promise<void> => {
    // Compares the whole request as text, which works because signupRequest sets its fields in the
    // same order each time. The id is added only afterwards, so it can't make equal entries look
    // different.
    const entries = JSON.stringify(request)
    // Only the latest entries are remembered. Sending A, A, B, A uses one id for the first two,
    // another for B and a third for the last A.
    if (entries !== last.entries) last = { entries, id: newId() }
    await callServerFunction(
      'direct-signup',
      { ...request, id: last.id },
      { mustConfirm: true, fallback: 'Signup failed. Please try again.' },
    )
  }
}
