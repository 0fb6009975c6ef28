import { Lock } from 'lucide-react'
import { useCompanyOptions } from '../options/useCompanyOptions'
import { NoticeCard } from '../tabs/NoticeCard'
import type { OfficeTab, TabPlace } from '../tabs/officePage'
import { TabPage } from '../tabs/TabPage'

/** The page of a branch that the address names. */
export function StoreTabRouter({ tab, place }: { tab: OfficeTab; place: TabPlace }) {
  const { isEnabled } = useCompanyOptions()
  if (tab.option && !isEnabled(tab.option, place.branchId)) return <ModuleNotEnabled />
  return <TabPage tab={tab} place={place} />
}

function ModuleNotEnabled() {
  return (
    <NoticeCard
      icon={Lock}
      title="Module not enabled"
      text="This module is not enabled for your company. Contact support to enable it."
    />
  )
}
