import { useQuery } from '@tanstack/react-query'
import { CreditCard, Lock } from 'lucide-react'
import { useState } from 'react'
import { activeBranchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayDecide } from '@/frame/permissions/useMayDecide'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { Button } from '@/ui/Button'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useSave } from '@/ui/record/useSave'
import { AiUsageByFeatureCard, AiUsageByTenantCard } from './AiUsageCards'
import { BillingHistory } from './BillingHistory'
import { BranchAddons } from './BranchAddons'
import { CancelSubscription } from './CancelSubscription'
import { SubscriptionNotices } from './SubscriptionNotices'
import { SubscriptionOverview } from './SubscriptionOverview'
import { goToPayment, readActivations, readBill, readSubscription, type Subscription } from './subscription'

export default function MySubscriptionPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <SubscriptionOf tenantId={tenantId} /> : null
}

function SubscriptionOf({ tenantId }: { tenantId: string }) {
  const { forCompany, isAsking } = useMayDecide(tenantId)
  const { data, error, refetch } = useQuery({
    queryKey: ['tenant_subscriptions', tenantId],
    queryFn: () => readSubscription(tenantId),
    enabled: forCompany,
  })
  if (isAsking || (forCompany && data === undefined && !error)) {
    return (
      <div role="status" className="grid gap-4">
        <span className="sr-only">Loading…</span>
        <Skeleton className="h-8 max-w-60" />
        <Skeleton className="h-40" />
      </div>
    )
  }
  // The backend tells nobody else of it, and "none" would be untrue.
  if (!forCompany) {
    return (
      <NoticeCard
        icon={Lock}
        title="My Subscription"
        text="Administrators of the whole company see its plan and its bills."
      />
    )
  }
  if (data) return <Subscribed tenantId={tenantId} subscription={data} />
  return (
    <>
      <PageHeader title="My Subscription" subtitle="Manage your plan and billing" />
      {error ? (
        <LoadError what="Your subscription" error={error} onRetry={refetch} />
      ) : (
        <EmptyState
          icon={CreditCard}
          title="No Active Subscription"
          description="Contact your administrator or visit our pricing page to get started."
          action={{ label: 'View Plans', onClick: () => window.location.assign('/#pricing') }}
        />
      )}
    </>
  )
}

function Subscribed({ tenantId, subscription }: { tenantId: string; subscription: Subscription }) {
  const { isGlobalAdmin } = usePortalContext()
  const branches = useQuery(activeBranchesOf(tenantId))
  const activations = useQuery({
    queryKey: ['tenant_subscription_addons', subscription.id],
    queryFn: () => readActivations(subscription.id),
  })
  const bill = useQuery({
    // Read anew with the add-ons.
    queryKey: ['tenant_subscription_addons', subscription.id, 'bill'],
    queryFn: () => readBill(subscription.id),
  })
  const hasEnded = subscription.status === 'cancelled'
  const failed = [branches, activations, bill].find(({ error, data }) => error && !data)
  // Without the add-ons the bill would be too low.
  const missing = failed ? (
    <LoadError what="Your branches and add-ons" error={failed.error} onRetry={failed.refetch} />
  ) : (
    <Skeleton className="h-60" />
  )
  const known = branches.data &&
    activations.data && { branches: branches.data, activations: activations.data }

  return (
    <>
      <PageHeader
        className="flex-wrap gap-y-2 max-sm:[&>:last-child]:shrink"
        title="My Subscription"
        subtitle={<span className="max-lg:hidden">Manage your plan, add-ons per branch, and billing</span>}
        actions={!hasEnded && <Actions subscription={subscription} />}
      />
      <SubscriptionNotices subscription={subscription} />
      <TabbedSections
        tabs={[
          {
            value: 'overview',
            label: 'Overview',
            content:
              known && bill.data ? (
                <SubscriptionOverview
                  subscription={subscription}
                  bill={bill.data}
                  activations={known.activations}
                  branchCount={known.branches.length}
                />
              ) : (
                missing
              ),
          },
          {
            value: 'addons',
            label: 'Branch Add-ons',
            content: known ? (
              <BranchAddons subscriptionId={subscription.id} mayChange={!hasEnded} {...known} />
            ) : (
              missing
            ),
          },
          {
            value: 'history',
            label: 'Billing History',
            content: <BillingHistory subscriptionId={subscription.id} />,
          },
          {
            value: 'ai',
            label: 'AI Usage',
            content: (
              <div className="grid gap-4">
                <AiUsageByFeatureCard />
                {isGlobalAdmin && <AiUsageByTenantCard />}
              </div>
            ),
          },
        ]}
      />
    </>
  )
}

const PAYMENT_LABELS: Record<string, string> = {
  suspended: 'Reactivate & Pay Now',
  past_due: 'Pay Outstanding & Re-authorise',
  active: 'Update Card / Re-authorise',
}

function Actions({ subscription }: { subscription: Subscription }) {
  const { id, status } = subscription
  const [isCancelling, setIsCancelling] = useState(false)
  const payment = useSave(goToPayment, { failure: 'Payment error' })
  const isOwed = status === 'suspended' || status === 'past_due'
  // A card entered then would look like a way to stay.
  const hasGivenNotice = subscription.cancellation_requested_at !== null
  return (
    <div className="flex flex-wrap gap-2 max-sm:flex-wrap-reverse">
      {!hasGivenNotice && (
        <Button variant="outline" onClick={() => setIsCancelling(true)}>
          Cancel Subscription
        </Button>
      )}
      {(isOwed || !hasGivenNotice) && (
        <Button
          variant={status === 'suspended' ? 'destructive' : isOwed ? 'default' : 'outline'}
          disabled={payment.isPending}
          onClick={() => payment.mutate(id)}
        >
          {PAYMENT_LABELS[status] ?? 'Activate Recurring Billing'}
        </Button>
      )}
      <CancelSubscription subscriptionId={id} open={isCancelling} onOpenChange={setIsCancelling} />
    </div>
  )
}
