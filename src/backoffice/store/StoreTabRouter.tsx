import { useCompanyOptions } from '@/device/options/useCompanyOptions'
import { ModuleNotEnabled } from '@/frame/tabs/ModuleNotEnabled'
import type { OfficeTab, TabPlace } from '@/frame/tabs/officePage'
import { TabPage } from '@/frame/tabs/TabPage'

/** The page of a branch that the address names. */
export function StoreTabRouter({ tab, place }: { tab: OfficeTab; place: TabPlace }) {
  const { isEnabled } = useCompanyOptions()
  if (tab.option && !isEnabled(tab.option, place.branchId)) return <ModuleNotEnabled />
  return <TabPage tab={tab} place={place} />
}
