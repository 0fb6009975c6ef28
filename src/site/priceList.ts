import { useEffect, useState } from 'react'
import { planOffer } from '@/shared/planOffer'
import { readPublicRows } from './siteApi'

export interface ListedPlan {
  id: string
  slug: string | null
  name: string
  description: string | null
  monthly_price: number | null
  yearly_price: number | null
}

let asked: Promise<ListedPlan[]> | undefined

/** The plans that the public sees, in their order. Asked for once, however many parts of a page name a price. */
export function readPriceList(): Promise<ListedPlan[]> {
  asked ??= readPublicRows<ListedPlan>(
    'subscription_plans',
    'is_active=is.true&is_hidden=is.false&order=sort_order',
  ).catch((error) => {
    // The page may be opened again without being loaded anew.
    asked = undefined
    throw error
  })
  return asked
}

/** What the cheapest paid plan costs a month, without VAT. */
export function startingPrice(plans: ListedPlan[]): number | undefined {
  const monthly = plans.flatMap((plan) => {
    const offer = planOffer(plan, 'monthly')
    return offer?.cycle === 'monthly' && offer.price > 0 ? [offer.price] : []
  })
  return monthly.length > 0 ? Math.min(...monthly) : undefined
}

/** Undefined until the list has been read, and where it can't be. */
export function usePriceList(): ListedPlan[] | undefined {
  const [plans, setPlans] = useState<ListedPlan[]>()
  useEffect(() => {
    readPriceList().then(setPlans, (error) => console.warn('The price list could not be read:', error))
  }, [])
  return plans
}
