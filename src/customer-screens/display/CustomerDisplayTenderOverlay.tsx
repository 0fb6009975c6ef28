/*
 * Shows the customer a payment while the cashier works on it. The amounts come from the till as
 * they are, and nothing is added up here: the sign of the total decides between money due and
 * money given back, and the method decides which rows follow.
 */
import type { CustomerDisplayTender } from '@/pos/customer-display/messages'
import { DisplayFigure, DisplayScreen } from './DisplayScreen'

const TITLES = { cash: 'Cash Payment', card: 'Card Payment', split: 'Split Payment' }

interface CustomerDisplayTenderOverlayProps {
  businessName: string
  tender: CustomerDisplayTender
}

export function CustomerDisplayTenderOverlay({ businessName, tender }: CustomerDisplayTenderOverlayProps) {
  // A total of -35 is shown as 35 under "You get back", without the rows of `PaidRows`. A total of
  // 0 still counts as due.
  const { method, total } = tender
  return (
    <DisplayScreen className="justify-between">
      <header>
        <p className="truncate font-medium text-[0.75em] text-muted-foreground uppercase tracking-widest">
          {businessName}
        </p>
        <h1 className="font-semibold text-[1.4em]">{method ? TITLES[method] : 'Payment'}</h1>
      </header>
      <dl className="grid gap-[0.5em] portrait:gap-[1.5em]">
        {total < 0 ? (
          <TenderAmountRow label="You get back" amount={-total} size="largest" />
        ) : (
          <>
            <TenderAmountRow label="Total Due" amount={total} size="largest" />
            <PaidRows {...tender} />
          </>
        )}
      </dl>
      <p className="text-[0.75em] text-muted-foreground">Please wait — your cashier is processing payment</p>
    </DisplayScreen>
  )
}

/**
 * A split payment that lacks one of its parts shows that part as 0.
 */
function PaidRows({ method, tendered, change, splitCash = 0, splitCard = 0 }: CustomerDisplayTender) {
  switch (method) {
    case 'cash':
      return (
        <>
          <TenderAmountRow label="Amount Tendered" amount={tendered} />
          <TenderAmountRow label="Change" amount={change} size="large" />
        </>
      )
    case 'card':
      // The request to the customer is itself the label of the amount.
      return <TenderAmountRow label="Tap, Insert or Swipe Card" amount={tendered} size="large" />
    case 'split':
      return (
        <>
          <TenderAmountRow label="Cash" amount={splitCash} />
          <TenderAmountRow label="Card" amount={splitCard} />
          <TenderAmountRow label="Change" amount={change} />
        </>
      )
    // Until a method is chosen, the total due stands alone under the title "Payment".
    default:
      return null
  }
}

/**
 * In lines of text, as `DisplayFigure` takes them. It may draw a long amount smaller than this.
 */
const SIZES = { largest: 4.4, large: 3.4, small: 1.8 }

interface TenderAmountRowProps {
  label: string
  amount: number
  size?: keyof typeof SIZES
}

const TenderAmountRow = ({ label, amount, size = 'small' }: TenderAmountRowProps) => (
  <div className="flex items-baseline justify-between gap-[1em] portrait:block">
    <dt>{label}</dt>
    <dd className="portrait:text-right">
      <DisplayFigure
        amount={amount}
        size={SIZES[size]}
        className={size === 'small' ? 'text-muted-foreground' : ''}
      />
    </dd>
  </div>
)
