export type BillingCycle = 'monthly' | 'yearly'

interface Plan {
  slug: string | null
  /** Without VAT. Null where no price was set, which is not the same as 0. */
  monthly_price: number | null
  yearly_price: number | null
}

interface ListedPlan extends Plan {
  is_active: boolean
  is_hidden: boolean
}

export interface PlanOffer {
  cycle: BillingCycle
  /** Without VAT; 0 for a plan that is free. */
  price: number
}

/** Its price is agreed with each company, whatever the list says. */
const BY_AGREEMENT = 'franchisor'

/**
 * What a plan costs. One that has a price for one cycle only is sold by that one. Null for a plan whose price is agreed with
 * each company.
 */
export function planOffer(plan: Plan, wanted: BillingCycle): PlanOffer | null {
  if (plan.slug === BY_AGREEMENT) return null
  const offers: PlanOffer[] = [
    { cycle: 'monthly', price: plan.monthly_price ?? 0 },
    { cycle: 'yearly', price: plan.yearly_price ?? 0 },
  ]
  const priced = offers.filter(({ price }) => price > 0)
  if (priced.length > 0) return priced.find(({ cycle }) => cycle === wanted) ?? priced[0]!
  // A price that nobody has set gives nothing away.
  const isFree = plan.monthly_price === 0 && plan.yearly_price === 0
  return isFree ? { cycle: wanted, price: 0 } : null
}

/** The plans that the public sees. */
const isOnList = ({ is_active, is_hidden }: ListedPlan): boolean => is_active && !is_hidden

/** What somebody can sign up for by himself. */
export const signUpOffer = (plan: ListedPlan, wanted: BillingCycle): PlanOffer | null =>
  plan.slug && isOnList(plan) ? planOffer(plan, wanted) : null
