/*
 * Draws a failed and then collected subscription payment, with the journal entry it leads to. One
 * monthly price feeds both the badge and the journal, and the tax and the revenue are worked out
 * from it, so the figures agree whatever the price is.
 */
import { planOffer } from '@/shared/planOffer'
import { Badge } from '@/ui/figures/Badge'
import { usePriceList } from '../priceList'
import { MockBox, MockHeading, MockJournal, MockPoints } from './mock'

/** Until the price list has been read. */
const USUAL_PRICE = 1499

const VAT_PERCENT = 15

/** The one drawn screen with a price of ours: it says what the price list says. */
export function SubscriptionBilling() {
  // Without a price list, or without a plan of this slug in it, build is undefined and the usual
  // price stands in.
  const build = usePriceList()?.find(({ slug }) => slug === 'build')
  const offer = build && planOffer(build, 'monthly')
  // An offer for another cycle, or one with no price or a price of 0, is passed over as well.
  const price = offer?.cycle === 'monthly' && offer.price ? offer.price : USUAL_PRICE
  // The price includes VAT, so the tax is 15 parts of 115, rounded to whole cents. For 1499 that
  // is 195.52, which leaves 1303.48 as revenue.
  const vat = Math.round((price * 100 * VAT_PERCENT) / (100 + VAT_PERCENT)) / 100

  return (
    <>
      <MockHeading>💳 Subscription Billing Engine</MockHeading>
      <MockBox>
        <div className="mb-4 flex flex-wrap items-center justify-between gap-2">
          <p className="font-semibold">Emberline Grill, Harbour View</p>
          <Badge className="shrink whitespace-normal">Build Plan — R{price.toLocaleString('en-US')}/mo</Badge>
        </div>
        <MockPoints
          points={[
            { tone: 'bad', when: '1 May', text: 'Payment failed: insufficient funds' },
            { tone: 'warning', when: '1 May', text: 'First automatic retry scheduled' },
            { tone: 'good', when: '4 May', text: 'Payment collected' },
          ]}
        />
      </MockBox>
      <MockJournal
        title="Auto-Posted Journal"
        debit={{ account: 'Bank (payment gateway)', amount: price }}
        credits={[
          { account: 'Subscription Revenue', amount: price - vat },
          { account: 'VAT Output', amount: vat },
        ]}
      />
    </>
  )
}
