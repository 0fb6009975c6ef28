import { usePortalContext } from '@/core/portal/PortalProvider'
import { TabNotAvailableNotice } from '@/frame/tabs/TabNotAvailableNotice'
import { useTabPlace } from '@/frame/tabs/useTabPlace'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useAddress } from '@/ui/useAddress'
import { BreachList } from './BreachList'
import { CompanyPrivacy } from './CompanyPrivacy'
import { PrivacyFigures } from './PrivacyFigures'
import { RequestList } from './RequestList'

/** What companies have to keep and answer under the privacy law: one at a time, or whatever is open at any of them. */
export default function PrivacyPage() {
  const { context, isGlobalAdmin } = usePortalContext()
  const { tab, openTab } = useTabPlace()
  // The page also stands in the back office of a company, for operators who look in there.
  if (!isGlobalAdmin) return <TabNotAvailableNotice tab={tab} onBack={() => openTab('overview')} />
  const { tenantId } = context
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader
        title="POPIA Compliance"
        subtitle={`Protection of Personal Information Act management${tenantId ? '' : '. Open at all companies: choose one to enter something new.'}`}
      />
      <PrivacyFigures tenantId={tenantId} />
      {tenantId ? <CompanyPrivacy tenantId={tenantId} /> : <OpenEverywhere />}
    </div>
  )
}

function OpenEverywhere() {
  const [params, change] = useAddress()
  return (
    <TabbedSections
      value={params.get('section') ?? 'requests'}
      onValueChange={(section) => change((now) => now.set('section', section))}
      tabs={[
        { value: 'requests', label: 'DSAR Requests', content: <RequestList /> },
        { value: 'breaches', label: 'Breaches', content: <BreachList /> },
      ]}
    />
  )
}
