import { day } from '@/shared/officeText'
import { Alert } from '@/ui/page/Alert'
import { daysOfGrace, type Subscription } from './subscription'

const SUPPORT_EMAIL: string | undefined = import.meta.env.VITE_SUPPORT_EMAIL

function Support() {
  if (!SUPPORT_EMAIL) return 'support'
  return (
    <a href={`mailto:${SUPPORT_EMAIL}`} className="text-primary underline-offset-4 hover:underline">
      {SUPPORT_EMAIL}
    </a>
  )
}

/** What somebody has to know or do about the subscription, above its figures. */
export function SubscriptionNotices({ subscription }: { subscription: Subscription }) {
  const { status } = subscription
  const days = daysOfGrace(subscription.grace_deadline)
  return (
    <>
      {subscription.cancellation_requested_at && (
        <Alert variant="warning" title="Cancellation scheduled">
          <p>
            Service ends on {day(subscription.cancellation_effective_date)}. You will not be billed again.
            Contact support to reverse.
          </p>
        </Alert>
      )}
      {status === 'past_due' && (
        <Alert variant="warning" title="Payment Overdue">
          <p>Please make your payment within {days === 1 ? '1 day' : `${days} days`} to avoid suspension.</p>
        </Alert>
      )}
      {status === 'suspended' && (
        <Alert variant="destructive" title="Subscription Suspended">
          <p>
            Your subscription was suspended on {day(subscription.suspended_at)} because a payment is missing.
            Use <b>Reactivate & Pay Now</b> above to settle the outstanding balance through PayFast. If it has
            been suspended for more than 14 days, contact <Support />.
          </p>
        </Alert>
      )}
      {status === 'cancelled' && (
        <Alert title="Subscription Cancelled">
          <p>
            Contact <Support /> to reactivate.
          </p>
        </Alert>
      )}
      <p className="text-pretty text-muted-foreground text-xs">
        <b>Please note:</b> The Free plan and all paid packages (features, limits and pricing) may change at
        any time. Any feature changes or new updates will be applied and billed on your{' '}
        <b>next subscription renewal</b> — monthly or annually, depending on your current billing cycle.
      </p>
    </>
  )
}
