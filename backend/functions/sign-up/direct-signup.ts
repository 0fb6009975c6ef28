import { z } from 'zod'
import { ACCEPTED_DOCUMENTS } from '../../../src/core/site/acceptedDocuments'
import { normalizePhoneE164 } from '../../../src/shared/phone'
import { type PlanOffer, signUpOffer } from '../../../src/shared/planOffer'
import type { Sql } from '../../db/database'
import { noteForPartner } from '../../partner/events'
import { mailProof, mustBeWithinLimits } from '../codes/addressProof'
import { recordAcceptances } from '../legal/recordAcceptances'
import { freeAddress } from '../people/address'
import { fullName } from '../people/hire'
import { settle } from '../people/reach'
import { Refusal, serverFunction } from '../runtime/define'
import { closeEnquiries, noteEnquiry } from './enquiries'
import { findKnownCompany } from './knownCompany'

const TRIAL_DAYS = 14

const accepted = z.literal(true, 'Please accept all agreements first')
const version = z.string().max(20)

const input = z.object({
  /** Made by the page for these very entries: a second press after a lost answer finds the company that is there. */
  id: z.uuid().optional(),
  full_name: fullName,
  email: z.email('Invalid email').max(254).toLowerCase(),
  phone: z.string().max(40).transform(normalizePhoneE164),
  password: z.string().min(6, 'Password must be at least 6 characters').max(200),
  business_name: z.string().trim().min(1, 'Business name is required').max(100),
  business_type: z.string().max(50).default(''),
  expected_store_count: z.int().min(1).max(100_000).default(1),
  // Prices, VAT and receipts are South African.
  country: z.string().refine((country) => country === 'ZA', 'Tillora works in South Africa only, for now'),
  currency: z.string().refine((currency) => currency === 'ZAR', 'Tillora works in rand only, for now'),
  selected_plan: z.string().max(100),
  billing_cycle: z.enum(['monthly', 'yearly']).default('monthly'),
  accepted_terms: accepted,
  terms_version: version,
  accepted_popia: accepted,
  popia_version: version,
  accepted_indemnity: accepted,
  indemnity_version: version,
  accepted_cpa: accepted,
  cpa_version: version,
  marketing_consent: z.boolean().default(false),
  marketing_consent_version: version,
  match_decision: z
    .enum(['use_existing', 'new_branch_under_existing', 'create_new', 'needs_support'])
    .optional(),
  match_notes: z.string().trim().max(2000).optional(),
})
type Wishes = z.output<typeof input>

/** Opens a company for a stranger, with all that its first sale needs. He gets in once he has confirmed his address. */
export default serverFunction({
  access: 'anyone',
  input,
  async run(call) {
    const { sql, accounts, input, request, address } = call
    if (call.setting('VITE_SIGN_UP') === 'closed') {
      throw new Refusal('New companies are opened by whoever runs this site. Please ask there.')
    }
    const { id = crypto.randomUUID(), email, full_name, phone, password, business_name } = input
    mustHaveReadTheLatest(input)
    // Whoever presses again on a bad line gets no further mail, and must not be told that he got too many.
    if (await isDone(sql, id, email)) return { success: true }
    // Also lets two presses follow each other.
    await mustBeWithinLimits(call, email)
    if (await isDone(sql, id, email)) return { success: true }

    const plan = await chosenPlan(sql, input)
    const known = await findKnownCompany(sql, { email, phone })
    await freeAddress(
      call,
      email,
      'A user with this email already exists in the system. Use a different email.',
    )
    const { rows } = await sql.query<{ id: string }>(
      `insert into customers (name, contact_email, contact_phone, business_type)
       values ($1, $2, $3, $4) returning id`,
      [business_name, email, phone || null, input.business_type || null],
    )
    const tenantId = rows[0]!.id
    // Receipts are headed by the shop's own name, and the first one mostly has that of the company.
    await sql.query('select internal.open_first_branch($1, $2)', [tenantId, business_name])
    await accounts.create({ id, email, password, user_metadata: { full_name } })
    await settle(sql, async () => {
      await sql.query(
        'insert into profiles (id, customer_id, email, full_name, phone) values ($1, $2, $3, $4, $5)',
        [id, tenantId, email, full_name, phone || null],
      )
      await sql.query(`insert into user_roles (user_id, role) values ($1, 'customer_admin')`, [id])
      await sql.query('insert into user_assignments (user_id, customer_id) values ($1, $2)', [id, tenantId])
    })
    await sql.query('insert into signup_onboarding_checklist (user_id, tenant_id) values ($1, $2)', [
      id,
      tenantId,
    ])
    await beginTrial(sql, tenantId, plan, input.expected_store_count)
    const lead = { company_name: business_name, name: full_name, email }
    await noteForPartner(sql, 'lead_sync_trial_signup', { tenantId, payload: lead })
    await noteForPartner(sql, 'trial_started', {
      tenantId,
      payload: { company_name: business_name, plan: input.selected_plan, days: TRIAL_DAYS },
    })
    await recordAcceptances(sql, {
      userId: id,
      at: new Date().toISOString(),
      address,
      userAgent: request.headers.get('user-agent'),
    })
    if (input.marketing_consent) {
      await sql.query(
        'update profiles set marketing_consent = true, marketing_consent_version = $2 where id = $1',
        [id, input.marketing_consent_version],
      )
    }
    await closeEnquiries(sql, email)
    if (known && input.match_decision && input.match_decision !== 'create_new') {
      // Only support can tell whether he belongs there. Until then he sees nothing of that company.
      await noteEnquiry(sql, {
        subject: `${business_name} may belong to ${known.name}`,
        lines: {
          'New company': `${business_name} (${tenantId})`,
          'Known company': `${known.name} (${known.id})`,
          'What the owner says': input.match_decision.replaceAll('_', ' '),
          Notes: input.match_notes,
        },
        email,
        priority: 'medium',
        userId: id,
      })
    }
    await mailProof(call, { id, email, tenantId })
    return { success: true }
  },
})

async function isDone(sql: Sql, id: string, email: string): Promise<boolean> {
  const { rows } = await sql.query('select from internal.sign_ups where user_id = $1 and email = $2', [
    id,
    email,
  ])
  return rows.length > 0
}

/** What is recorded is today's text. A page that was open for long has shown another. */
function mustHaveReadTheLatest(wishes: Wishes): void {
  const { terms, popia, indemnity, cpa, marketing } = ACCEPTED_DOCUMENTS
  const isLatest =
    wishes.terms_version === terms.version &&
    wishes.popia_version === popia.version &&
    wishes.indemnity_version === indemnity.version &&
    wishes.cpa_version === cpa.version &&
    wishes.marketing_consent_version === marketing.version
  if (isLatest) return
  throw new Refusal('The agreements have changed since you opened this page. Please reload it and read them.')
}

type ChosenPlan = PlanOffer & { id: string }

async function chosenPlan(sql: Sql, { selected_plan, billing_cycle }: Wishes): Promise<ChosenPlan> {
  type Plan = Parameters<typeof signUpOffer>[0] & { id: string }
  const { rows } = await sql.query<Plan>(
    `select id, slug, monthly_price::float, yearly_price::float, is_active, is_hidden from subscription_plans
     where slug = $1`,
    [selected_plan],
  )
  const offer = rows[0] && signUpOffer(rows[0], billing_cycle)
  if (!offer) throw new Refusal('This plan is not on offer. Please go back and choose another.')
  return { ...offer, id: rows[0]!.id }
}

/** It ends on the evening of its last day, as the mail of that morning says. */
async function beginTrial(sql: Sql, tenantId: string, plan: ChosenPlan, stores: number): Promise<void> {
  await sql.query(
    `insert into tenant_subscriptions
       (tenant_id, plan_id, billing_cycle, status, current_period_start, current_period_end, next_billing_date)
     select $1, $2, $3, 'trial', now(), internal.start_of(last_day + 1), last_day + 1
     from (select internal.date_of_trial_day(now(), $4) as last_day) as trial`,
    [tenantId, plan.id, plan.cycle, TRIAL_DAYS],
  )
  // The notes of the subscription itself are printed on its invoices.
  await sql.query('update debtor_billing_profiles set notes = $2 where tenant_id = $1', [
    tenantId,
    `Signed up by themselves. Stores expected: ${stores}`,
  ])
}
