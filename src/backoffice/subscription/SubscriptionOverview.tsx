import { count, day, money } from '@/shared/officeText'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { Section } from '@/ui/page/Section'
import { addonSummary } from './addonSummary'
import type { Activation, Bill, Subscription } from './subscription'

const NEEDS: Record<string, 'soon' | 'now'> = { past_due: 'soon', suspended: 'now' }

interface SubscriptionOverviewProps {
  subscription: Subscription
  bill: Bill
  activations: readonly Activation[]
  branchCount: number
}

export function SubscriptionOverview({
  subscription,
  bill,
  activations,
  branchCount,
}: SubscriptionOverviewProps) {
  const { plan, status, first_payment_date: firstPayment } = subscription
  const isYearly = subscription.billing_cycle === 'yearly'
  const addons = addonSummary(activations)
  return (
    <div className="grid gap-4">
      <StatRow>
        <StatCard
          label="Current Plan"
          value={plan?.name ?? 'Unknown'}
          sub={
            <>
              <State needs={NEEDS[status]}>{status.replaceAll('_', ' ')}</State> ·{' '}
              {isYearly ? 'Annual billing' : 'Monthly billing'}
            </>
          }
        />
        <StatCard
          label={isYearly ? 'Yearly Cost' : 'Monthly Cost'}
          value={money(bill.subtotal - bill.discount)}
          sub="without VAT"
        />
        <StatCard
          label="Next Billing"
          value={subscription.cancellation_requested_at ? '—' : day(subscription.next_billing_date)}
          sub={firstPayment && `First payment: ${day(firstPayment)}`}
        />
        <StatCard
          label="Terminals"
          value={count(bill.terminals)}
          sub={`${bill.includedPerStore} a store included · R${bill.terminalPrice}/extra`}
        />
        <StatCard
          label="KDS Screens"
          value={count(bill.screens)}
          sub={`R${bill.screenPrice}/screen per month`}
        />
        <StatCard label="Branches" value={count(branchCount)} sub={`Max ${plan?.max_stores || '∞'} stores`} />
      </StatRow>
      <div className="grid grid-cols-1 gap-4 lg:grid-cols-2">
        <Section title={isYearly ? 'What a year costs' : 'What a month costs'}>
          <BillLines bill={bill} total={isYearly ? 'Yearly cost' : 'Monthly cost'} />
        </Section>
        {addons.length > 0 && (
          <Section title="Active Add-ons Summary">
            <ul className="divide-y divide-hairline border-t">
              {addons.map(({ name, where, cost }) => (
                <li key={name} className="flex min-h-9 items-center gap-3 tabular-nums">
                  <span className="grow">{name}</span>
                  <span className="text-muted-foreground">{where}</span>
                  <span>{money(cost)}/mo</span>
                </li>
              ))}
            </ul>
          </Section>
        )}
      </div>
    </div>
  )
}

/** Every line with how it came about, so that whoever doubts it can add it up. */
function BillLines({ bill, total }: { bill: Bill; total: string }) {
  const lines = bill.discount
    ? [...bill.lines, { label: 'Discount', how: null, amount: -bill.discount }]
    : bill.lines
  return (
    <table className="w-full border-t tabular-nums [&_td]:h-9 [&_td]:text-right [&_th]:h-9 [&_th]:text-left [&_th]:font-normal">
      <tbody className="divide-y divide-hairline">
        {lines.map(({ label, how, amount }) => (
          <tr key={label}>
            <th scope="row">{label}</th>
            <td className="text-muted-foreground">{how}</td>
            <td>{money(amount)}</td>
          </tr>
        ))}
      </tbody>
      <tbody className="border-foreground/60 border-t">
        <tr className="font-semibold">
          <th scope="row" colSpan={2} className="font-semibold!">
            {total}
          </th>
          <td>{money(bill.subtotal - bill.discount)}</td>
        </tr>
        <tr className="text-muted-foreground">
          <th scope="row" colSpan={2}>
            VAT (15%)
          </th>
          <td>{money(bill.vat)}</td>
        </tr>
        <tr>
          <th scope="row" colSpan={2}>
            With VAT
          </th>
          <td>{bill.total === null ? 'Not agreed yet' : money(bill.total)}</td>
        </tr>
      </tbody>
    </table>
  )
}
