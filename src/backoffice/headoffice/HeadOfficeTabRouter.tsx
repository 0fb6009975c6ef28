import { usePortalContext } from '@/core/portal/PortalProvider'
import { useCompanyOptions } from '@/device/options/useCompanyOptions'
import { ModuleNotEnabled } from '@/frame/tabs/ModuleNotEnabled'
import type { TabPlace } from '@/frame/tabs/officePage'
import { findTab } from '@/frame/tabs/officeTabs'
import { TabNotAvailableNotice } from '@/frame/tabs/TabNotAvailableNotice'
import { TabPage } from '@/frame/tabs/TabPage'

/** The page of a head office that the address names. */
export function HeadOfficeTabRouter({ place }: { place: TabPlace }) {
  const isFranchisee = usePortalContext().context.type === 'franchisee'
  const { isEnabled } = useCompanyOptions()
  const tab = findTab('customer', place.tab)
  if (!tab || (isFranchisee && tab.headOfficeOnly)) {
    return <TabNotAvailableNotice tab={place.tab} onBack={() => place.openTab('overview')} />
  }
  if (tab.option && !isEnabled(tab.option)) return <ModuleNotEnabled />
  return <TabPage tab={tab} place={place} />
}
