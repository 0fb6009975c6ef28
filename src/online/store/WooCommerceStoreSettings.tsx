import { useQuery, useQueryClient } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { Button } from '@/ui/Button'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { LEADS_AWAY, useAddress } from '@/ui/useAddress'
import { LastDayReport } from './LastDayReport'
import { PaymentMethodMap } from './PaymentMethodMap'
import type { LinkResult } from './productLinks'
import { StoreConnection } from './StoreConnection'
import { StoreProducts } from './StoreProducts'
import { StoreState } from './StoreState'
import { StoreStatus } from './StoreStatus'
import { StoreWebhooks } from './StoreWebhooks'
import { readStore, STORE_TABLES, type StorePlace } from './webStore'

const TITLE = 'Online Store (WooCommerce)'

/** A branch's link to its web shop. */
export default function WooCommerceStoreSettings() {
  const { tenantId, branchId } = usePortalContext().context
  const { userRole } = useAuth()
  if (!tenantId || !branchId) {
    return (
      <>
        <PageHeader title={TITLE} />
        <EmptyState title="Select a branch to configure its online storefront." />
      </>
    )
  }
  if (!isManagerRole(userRole)) {
    return (
      <>
        <PageHeader title={TITLE} />
        <EmptyState title="Managers of the branch set up its online storefront." />
      </>
    )
  }
  return <BranchStore key={branchId} branchId={branchId} tenantId={tenantId} />
}

const UNTRIED_MS = 3000

function BranchStore(place: StorePlace) {
  const [params, change] = useAddress()
  const [links, setLinks] = useState<LinkResult | null>(null)
  const client = useQueryClient()
  const {
    data: store,
    error,
    isFetching,
    refetch,
  } = useQuery({
    queryKey: ['woocommerce_stores', place.branchId, 'settings'],
    queryFn: () => readStore(place.branchId),
    // The backend tries a new link within seconds.
    refetchInterval: ({ state: { data } }) =>
      data?.active && data.status === 'unconfigured' ? UNTRIED_MS : false,
  })
  if (error && !store) return <LoadError what="The online store" error={error} onRetry={refetch} />
  if (store === undefined) return <PageHeader title={TITLE} />
  const refresh = () =>
    Promise.all(STORE_TABLES.map((table) => client.invalidateQueries({ queryKey: [table] })))
  return (
    <>
      <PageHeader
        title={TITLE}
        subtitle="Sell this branch’s menu online. Products, prices and stock stay in sync with Tillora; online orders arrive at the POS terminal for fulfilment."
        state={<StoreState status={store?.status} />}
        actions={
          store && (
            <Button variant="outline" disabled={isFetching} onClick={refresh}>
              <RefreshCw className={isFetching ? 'animate-spin motion-reduce:animate-none' : undefined} />
              Refresh
            </Button>
          )
        }
      />
      <TabbedSections
        value={params.get('view') ?? 'connection'}
        onValueChange={(view) => change((now) => now.set('view', view), LEADS_AWAY)}
        tabs={[
          {
            value: 'connection',
            label: 'Connection',
            content: (
              <StoreConnection
                // Linked or cut, it is another form.
                key={store?.id ?? 'none'}
                place={place}
                store={store}
                onDisconnected={() => setLinks(null)}
              />
            ),
          },
          {
            value: 'products',
            label: 'Products',
            content: <StoreProducts place={place} store={store} result={links} onResult={setLinks} />,
          },
          { value: 'orders', label: 'Orders', content: <Orders /> },
          { value: 'payments', label: 'Payments', content: <PaymentMethodMap store={store} /> },
          { value: 'webhooks', label: 'Webhooks', content: <StoreWebhooks place={place} store={store} /> },
          { value: 'reports', label: 'Reports', content: <LastDayReport branchId={place.branchId} /> },
          { value: 'status', label: 'Status', content: <StoreStatus store={store} /> },
        ]}
      />
    </>
  )
}

function Orders() {
  return (
    <Section
      title="Order queue"
      note="Live queue of orders arriving from WooCommerce. Load them to the POS, mark ready for collection, or complete once handed to the customer."
    >
      <Button asChild>
        <Link to="/online-orders">Open web store order queue</Link>
      </Button>
    </Section>
  )
}
