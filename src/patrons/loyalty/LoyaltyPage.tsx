import { Lock } from 'lucide-react'
import { useSearchParams } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { managerLevel } from '@/device/staff/managerRights'
import { usePermissions } from '@/frame/permissions/usePermissions'
import { EmptyState } from '@/ui/page/EmptyState'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { LEADS_AWAY } from '@/ui/useAddress'
import { MemberList } from './MemberList'
import { Settings } from './SettingsForm'

const TITLE = 'Patrons'
const RIGHTS = ['manage_customers', 'add_edit_patron_details']

/** The company's members, and what its programme gives them. */
export default function LoyaltyPage() {
  const { tenantId } = usePortalContext().context
  const [params, setParams] = useSearchParams()
  const sub = params.get('sub') === 'settings' ? 'settings' : 'patrons'
  const go = (next: string) =>
    setParams(
      (now) =>
        new URLSearchParams({ tab: now.get('tab') ?? 'loyalty', ...(next === 'settings' && { sub: next }) }),
      { replace: true, state: LEADS_AWAY },
    )
  if (!tenantId) return null
  const tabs = (
    <TabsList>
      <TabsTrigger value="patrons">Patrons</TabsTrigger>
      <TabsTrigger value="settings">Loyalty Settings</TabsTrigger>
    </TabsList>
  )
  return (
    <Tabs value={sub} onValueChange={go} className="contents">
      {sub === 'settings' ? (
        <Settings tenantId={tenantId} title={TITLE} tabs={tabs} />
      ) : (
        <>
          <PageHeader title={TITLE} />
          {tabs}
          <Members tenantId={tenantId} />
        </>
      )}
    </Tabs>
  )
}

/** The backend shows nobody to others, and an empty list would say that there is nobody. */
function Members({ tenantId }: { tenantId: string }) {
  const isManager = managerLevel({ roles: [useAuth().userRole ?? ''], manager_permissions: [] }) !== null
  const { hasPermission, hasAny, mayHold } = usePermissions(RIGHTS, tenantId)
  if (isManager || hasAny(...RIGHTS)) {
    return <MemberList tenantId={tenantId} mayAdjust={isManager || hasPermission('manage_customers')} />
  }
  if (RIGHTS.some(mayHold)) return <Skeleton className="h-96" />
  return (
    <EmptyState
      icon={Lock}
      title="Only managers see who the members are"
      description="A till still finds each of them by their number."
    />
  )
}
