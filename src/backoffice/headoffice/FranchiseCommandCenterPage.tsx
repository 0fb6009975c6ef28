import { usePortalContext } from '@/core/portal/PortalProvider'
import { isCommandCentre } from '@/frame/tabs/officeTabs'
import { useTabPlace } from '@/frame/tabs/useTabPlace'
import { BackOfficeLayout } from '../frame/BackOfficeLayout'
import { FranchiseOverview } from './FranchiseOverview'
import { HeadOfficeTabRouter } from './HeadOfficeTabRouter'

/** The back office of a company's head office, and of a franchisee. */
export function FranchiseCommandCenterPage() {
  const place = useTabPlace()
  const isFranchisee = usePortalContext().context.type === 'franchisee'
  return (
    <BackOfficeLayout title={isFranchisee ? 'Franchisee' : 'Franchise HQ'}>
      {isCommandCentre('customer', place.tab) ? <FranchiseOverview /> : <HeadOfficeTabRouter place={place} />}
    </BackOfficeLayout>
  )
}
