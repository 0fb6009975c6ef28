export type BillingCycle = 'monthly' | 'yearly'

interface PlanPrices {
  monthly_price: number | null
  yearly_price: number | null
}

export interface PlanOffer {
  cycle: BillingCycle
  /** Without VAT; 0 for a plan that is free. */
  price: number
}

/**
 * For how much a plan is offered. One that has a price for one cycle only is sold by that one. Null for a plan without any,
 * whose price is agreed with each company.
 */
export function planOffer(plan: PlanPrices, wanted: BillingCycle): PlanOffer | null {
  const offers: PlanOffer[] = [
    { cycle: 'monthly', price: plan.monthly_price ?? 0 },
    { cycle: 'yearly', price: plan.yearly_price ?? 0 },
  ]
  const priced = offers.filter(({ price }) => price > 0)
  if (priced.length > 0) return priced.find(({ cycle }) => cycle === wanted) ?? priced[0]!
  const isFree = plan.monthly_price !== null || plan.yearly_price !== null
  return isFree ? { cycle: wanted, price: 0 } : null
}
