/*
 * Lets the person choose a billing cycle and a plan, and keeps neither itself: each choice goes to
 * the parent through onChange and comes back in the form. The plans come from usePlans, with a
 * skeleton while they load and a retry when they fail. Each plan works out its own price for the
 * chosen cycle, so the toggle needs no new request.
 */
import { RadioGroup } from 'radix-ui'
import { count } from '@/shared/officeText'
import type { PlanOffer } from '@/shared/planOffer'
import { Button } from '@/ui/Button'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { Badge } from '@/ui/figures/Badge'
import { Alert } from '@/ui/page/Alert'
import { Skeleton } from '@/ui/page/Skeleton'
import type { StepProps } from './signup'
import { usePlans } from './usePlans'

/**
 * Without "as const" the values would widen to plain strings, and no longer tell the two cycles
 * apart by type.
 */
const CYCLES = [
  { value: 'monthly', label: 'Monthly' },
  { value: 'yearly', label: 'Yearly' },
] as const

export function PlanStep({ form, onChange, onContactSales }: StepProps & { onContactSales: () => void }) {
  // A failure doesn't block the sign-up: the form begins with the plan "build", so a plan is
  // selected even when no list can be shown.
  const { data: plans, isError, refetch } = usePlans()
  return (
    <div className="grid gap-4">
      <div className="flex min-h-8 items-center gap-3">
        <SegmentedToggle
          options={CYCLES}
          value={form.billing_cycle}
          onChange={(billing_cycle) => onChange({ billing_cycle })}
        />
        {form.billing_cycle === 'yearly' && <Badge variant="success">Save 2 months</Badge>}
      </div>
      {isError && (
        <Alert
          variant="warning"
          title="The plans could not be loaded"
          actions={
            <Button variant="outline" size="sm" onClick={() => refetch()}>
              Try again
            </Button>
          }
        >
          You can go on: you begin with our most popular plan.
        </Alert>
      )}
      {!plans && !isError && <Skeleton className="h-60" />}
      <RadioGroup.Root
        aria-label="Plan"
        className="grid gap-2"
        value={form.selected_plan}
        onValueChange={(selected_plan) => onChange({ selected_plan })}
      >
        {plans?.map(({ slug, name, offerFor }) => (
          <RadioGroup.Item
            key={slug}
            value={slug}
            aria-label={name}
            className="pressable focus-ring flex min-h-16 items-center gap-3 rounded-lg border px-4 py-2 text-left data-[state=checked]:border-foreground data-[state=checked]:bg-muted"
          >
            <span className="font-medium">{name}</span>
            {slug === 'build' && <Badge variant="secondary">Most Popular</Badge>}
            <PlanPrice {...offerFor(form.billing_cycle)} />
          </RadioGroup.Item>
        ))}
      </RadioGroup.Root>
      <p className="text-muted-foreground text-xs">
        The first 14 days are free, and nobody asks for a card. Prices exclude VAT.
      </p>
      <Button variant="link" className="justify-self-start px-0" onClick={onContactSales}>
        Looking for Franchisor plan? Contact sales
      </Button>
    </div>
  )
}

/**
 * The cycle shown is that of the offer, not of the toggle. A price of 0 gives "Free" with no cycle
 * below it, while 300 with a yearly offer gives the amount after an R and "/year".
 */
function PlanPrice({ price, cycle }: PlanOffer) {
  return (
    <span className="ml-auto text-right font-semibold tabular-nums">
      {price === 0 ? 'Free' : `R${count(price)}`}
      {price > 0 && (
        <span className="block font-normal text-muted-foreground text-xs">
          /{cycle === 'yearly' ? 'year' : 'month'}
        </span>
      )}
    </span>
  )
}
