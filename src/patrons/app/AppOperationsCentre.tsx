import { useQuery } from '@tanstack/react-query'
import { Suspense } from 'react'
import { useNavigate } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { tabPath } from '@/frame/tabs/officePage'
import { PartsHeader } from '@/frame/tabs/PartsHeader'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { centreKey, invokeAppOperations } from './appOperations'
import { CENTRE_SECTIONS } from './centreSections'

const SECTIONS = CENTRE_SECTIONS.map(({ load, ...section }) => ({
  ...section,
  Content: loadedOnDemand(load),
}))

/** What a company does with the app of its members. */
export default function AppOperationsCentre({ section = 'overview' }: { section?: string }) {
  const customerId = usePortalContext().context.tenantId ?? ''
  const navigate = useNavigate()
  const { data, error, refetch } = useQuery({
    queryKey: centreKey('overview', customerId),
    queryFn: () => invokeAppOperations('overview', customerId, {}),
    enabled: Boolean(customerId),
  })
  if (!customerId)
    return (
      <EmptyState
        title="App Operations"
        description="Select an organisation to manage its mobile app operations."
      />
    )
  if (error) {
    return /forbidden/i.test(error.message) ? (
      <EmptyState
        title="App Operations unavailable"
        description="You do not have permission to view app operations for this organisation."
      />
    ) : (
      <LoadError what="App Operations" error={error} onRetry={refetch} />
    )
  }
  if (!data) return <PageSkeleton />
  const open = SECTIONS.find((each) => each.section === section) ?? SECTIONS[0]!
  const isAllowed = ({ asks }: { asks?: string }) => !asks || data.mayAsk.includes(asks)
  return (
    <>
      <PartsHeader
        title="App Operations"
        subtitle={
          <span className="max-lg:hidden">
            Operations control centre for the customer mobile app used by your members — configuration,
            readiness, orders, wallets and member help.
          </span>
        }
        tab="app-ops-overview"
        parts={SECTIONS.filter(isAllowed).map(({ section, label }) => ({ value: section, label }))}
        value={open.section}
        onValueChange={(next) => navigate(tabPath(`app-ops-${next}`))}
      />
      <Suspense fallback={<PageSkeleton />}>
        {isAllowed(open) ? (
          <open.Content key={customerId} customerId={customerId} overview={data} />
        ) : (
          <EmptyState
            title={`${open.label} unavailable`}
            description="You do not have permission to view this part of the app operations."
          />
        )}
      </Suspense>
    </>
  )
}
