import { useCompanyOptions } from '../options/useCompanyOptions'
import { ModuleNotEnabled } from '../tabs/ModuleNotEnabled'
import type { OfficeTab, TabPlace } from '../tabs/officePage'
import { TabPage } from '../tabs/TabPage'

/** The page of a branch that the address names. */
export function StoreTabRouter({ tab, place }: { tab: OfficeTab; place: TabPlace }) {
  const { isEnabled } = useCompanyOptions()
  if (tab.option && !isEnabled(tab.option, place.branchId)) return <ModuleNotEnabled />
  return <TabPage tab={tab} place={place} />
}
