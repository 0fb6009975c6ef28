/*
 * Reads the plans and the add-ons once when the section mounts, and shows plan cards, add-ons and
 * a comparison. PricingSection tells three states apart: undefined prices while loading, an empty
 * plan list, and plans to show. Only the empty list leads to WithoutPrices, which sends the
 * visitor to the contact form instead.
 */
import { ArrowRight } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Band, BandHeading } from '../../Band'
import { type ListedPlan, readPriceList } from '../../priceList'
import { readPublicRows } from '../../siteApi'
import { SLIDING_ARROW, siteButton } from '../../siteButton'
import { type AddOn, AddOns } from '../pricing/AddOns'
import { PlanCards } from '../pricing/PlanCards'
import { PlanComparison } from '../pricing/PlanComparison'

interface Prices {
  plans: ListedPlan[]
  addOns: AddOn[]
}

/** Undefined until both lists have answered. The page can do without the second. */
function usePrices(): Prices | undefined {
  const [prices, setPrices] = useState<Prices>()
  useEffect(() => {
    // Turns a failed read into an empty list, so a price list that can't be read looks the same as
    // one without plans.
    const orNothing = (error: unknown) => {
      console.warn('Prices could not be read:', error)
      return []
    }
    const addOns = readPublicRows<AddOn>('subscription_addons', 'is_active=is.true&order=monthly_price')
    // Each read has its own catch: without them one failure would reject the whole Promise.all and
    // the prices would stay undefined for good. Both requests are already running side by side
    // here.
    Promise.all([readPriceList().catch(orNothing), addOns.catch(orNothing)]).then(([plans, addOns]) =>
      setPrices({ plans, addOns }),
    )
  }, [])
  return prices
}

export function PricingSection() {
  const prices = usePrices()
  // While loading, prices?.plans.length is undefined and not 0, so PlanCards is drawn with
  // undefined plans rather than the fallback flashing up.
  if (prices?.plans.length === 0) return <WithoutPrices />
  return (
    <>
      <PlanCards plans={prices?.plans} />
      {prices && prices.addOns.length > 0 && <AddOns addOns={prices.addOns} />}
      <PlanComparison />
    </>
  )
}

function WithoutPrices() {
  return (
    <Band tone="navy" id="pricing" inner="text-center">
      <BandHeading
        over="Simple, Transparent Pricing"
        lead="Pricing is being refreshed. Contact us and we’ll recommend the best Tillora package for your business."
      >
        Choose Your Plan
      </BandHeading>
      <a href="#contact" className={siteButton('filled')}>
        Request Pricing <ArrowRight aria-hidden className={SLIDING_ARROW} />
      </a>
    </Band>
  )
}
