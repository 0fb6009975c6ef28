/*
 * Shows the plans as cards under one switch between monthly and annual billing. The switch's state
 * lives in `PlanCards` and goes down to each card and on to its price, so all of them change
 * together. What a plan costs in a cycle is decided by `planOffer`; this code only chooses how to
 * word it. Button and bullets are looked up by the plan's slug, the icon by its place in the list.
 */
import { ArrowRight, Building2, Check, Crown, Rocket, Store } from 'lucide-react'
import { useState } from 'react'
import { SiteLink } from '@/core/site/SiteLink'
import { type BillingCycle, planOffer } from '@/shared/planOffer'
import { cn } from '@/ui/cn'
import { Switch } from '@/ui/fields/Switch'
import { Badge } from '@/ui/figures/Badge'
import { Band, BandHeading } from '../../Band'
import { actionOf, MOST_POPULAR, PLAN_BULLETS } from '../../content/plans'
import type { ListedPlan } from '../../priceList'
import { SLIDING_ARROW, siteButton } from '../../siteButton'

/**
 * Goes by place, not by plan, so a new order of the list moves the icons. Its length is also the
 * number of grey cards shown while the plans are awaited: five.
 */
const ICONS = [Store, Rocket, Building2, Crown, Crown]

/** Without plans it keeps their place. */
export function PlanCards({ plans }: { plans: ListedPlan[] | undefined }) {
  // Holds the visitor's choice, which isn't always the cycle a plan is sold by; `Price` deals with
  // the difference.
  const [cycle, setCycle] = useState<BillingCycle>('monthly')
  const isAnnual = cycle === 'yearly'
  return (
    <Band tone="navy" id="pricing">
      <BandHeading
        over="Simple, Transparent Pricing"
        lead="Every plan includes a 14-day free trial with full access. No credit card required."
      >
        Choose Your Plan
      </BandHeading>
      <div className="-mt-6 mb-12 lg:-mt-10 grid justify-items-center gap-4 text-center text-muted-foreground">
        <p>
          All prices in ZAR and <strong className="text-foreground">exclude 15% VAT</strong>. No hidden fees.
        </p>
        <p className="max-w-3xl text-sm italic">
          The free plan and all paid packages (features, limits and pricing) may change at any time. Feature
          changes and new updates are applied and billed at your{' '}
          <strong className="text-foreground">next subscription renewal</strong>, monthly or annually by your
          current billing cycle.
        </p>
        <div className="flex flex-wrap items-center justify-center gap-3">
          <span className={cn(!isAnnual && 'font-semibold text-foreground')}>Monthly</span>
          <Switch
            aria-label="Annual billing"
            checked={isAnnual}
            onCheckedChange={(checked) => setCycle(checked ? 'yearly' : 'monthly')}
            className="data-[state=checked]:bg-primary"
          />
          <span className={cn(isAnnual && 'font-semibold text-foreground')}>Annual</span>
          <Badge>Save 2 months</Badge>
        </div>
      </div>
      <ul className="grid gap-5 md:grid-cols-2 lg:grid-cols-3 xl:grid-cols-[repeat(auto-fit,minmax(14rem,1fr))]">
        {plans
          ? plans.map((plan, place) => <PlanCard key={plan.id} plan={plan} place={place} cycle={cycle} />)
          : ICONS.map((_, place) => (
              <li
                // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same
                key={place}
                className="h-104 animate-pulse rounded-2xl bg-card motion-reduce:animate-none"
              />
            ))}
      </ul>
    </Band>
  )
}

interface PlanCardProps {
  plan: ListedPlan
  place: number
  cycle: BillingCycle
}

function PlanCard({ plan, place, cycle }: PlanCardProps) {
  // A sixth plan has no icon of its own and gets the first one.
  const Icon = ICONS[place] ?? ICONS[0]!
  const isPopular = plan.slug === MOST_POPULAR
  // Label and address come together from the slug, so the button of a plan without a price can
  // lead elsewhere than to signing up.
  const { label, href } = actionOf(plan.slug)
  return (
    <li
      className={cn(
        'relative flex flex-col gap-4 rounded-2xl border bg-card p-6',
        isPopular && 'border-primary bg-primary/12 xl:scale-105',
      )}
    >
      {isPopular && <Badge className="absolute -top-3 left-1/2 -translate-x-1/2">Most Popular</Badge>}
      <Icon aria-hidden className="size-7 text-primary" />
      <h3 className="font-semibold text-xl">{plan.name}</h3>
      <Price plan={plan} cycle={cycle} />
      <p className="text-muted-foreground text-sm">{plan.description}</p>
      <ul className="grid grow content-start gap-2 text-sm">
        {PLAN_BULLETS[plan.slug ?? '']?.map((bullet) => (
          <li key={bullet} className="flex gap-2">
            <Check aria-hidden className="mt-0.5 size-4 shrink-0 text-primary" /> {bullet}
          </li>
        ))}
      </ul>
      <SiteLink href={href} className={siteButton(isPopular ? 'filled' : 'outline', 'large', 'w-full px-3')}>
        {label} <ArrowRight aria-hidden className={SLIDING_ARROW} />
      </SiteLink>
    </li>
  )
}

const MONTHS = 12

/**
 * Tells three cases apart. Without an offer the plan is "Custom", an offer at zero is "Free", and
 * any other shows its figure. The cycle of the offer may differ from the chosen one: a plan at
 * 1499 a month with a yearly price of 0 stays at R1,499 a month under annual billing.
 */
function Price({ plan, cycle }: { plan: ListedPlan; cycle: BillingCycle }) {
  const offer = planOffer(plan, cycle)
  if (!offer?.price) return <p className="font-bold text-3xl">{offer ? 'Free' : 'Custom'}</p>

  const { price } = offer
  // Asks the offer, not the switch, since the unit after the figure must fit the price that is
  // really charged.
  const isByYear = offer.cycle === 'yearly'
  // A plan that is sold by the year only says so, also to whoever looks at monthly prices.
  const isSpread = isByYear && cycle === 'yearly'
  // With 6990 a year and annual billing, 6990 / 12 = 582.5 is rounded to R583 a month, and the
  // exact R6,990 stands below it, because twelve times the rounded figure would give 6,996. A plan
  // sold only by the year at 12000 shows R12,000/year under monthly billing, and R1,000 a month
  // with the yearly sum below under annual.
  return (
    <div>
      <p>
        <strong className="text-3xl">
          R{(isSpread ? Math.round(price / MONTHS) : price).toLocaleString()}
        </strong>
        {isByYear && !isSpread ? '/year' : '/mo'}{' '}
        <span className="whitespace-nowrap text-muted-foreground text-xs">excl. VAT</span>
      </p>
      {isSpread && <p className="text-muted-foreground text-sm">R{price.toLocaleString()}/year excl. VAT</p>}
    </div>
  )
}
