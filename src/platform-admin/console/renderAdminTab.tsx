import { CircleAlert, Lock } from 'lucide-react'
import type { ReactNode } from 'react'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import type { TabPlace } from '@/frame/tabs/officePage'
import { findTab } from '@/frame/tabs/officeTabs'
import { TabPage } from '@/frame/tabs/TabPage'

/** The page of the console that the address names. */
export function renderAdminTab(place: TabPlace): ReactNode {
  const tab = findTab('admin', place.tab)
  if (!tab) {
    return <UnknownTabNotice tab={place.tab} onBack={() => place.openTab('analytics')} />
  }
  return <TabPage tab={tab} place={place} refusal={refusalOf(place)} />
}

/** Some pages say more than that there is no right to them. */
function refusalOf({ tab, openTab }: TabPlace): ReactNode {
  if (tab === 'offline-pos-review') return <OfflineReviewRestrictedNotice onBack={() => openTab('support')} />
  if (tab.startsWith('patron-app-')) return <PatronAppRestrictedNotice onBack={() => openTab('analytics')} />
}

export function UnknownTabNotice({ tab, onBack }: { tab: string; onBack: () => void }) {
  return (
    <NoticeCard
      icon={CircleAlert}
      title="Dashboard view unavailable"
      text={`The requested Global Admin tab “${tab}” is not available from this dashboard.`}
      action="Back to Command Center"
      onAction={onBack}
    />
  )
}

export function OfflineReviewRestrictedNotice({ onBack }: { onBack: () => void }) {
  return (
    <NoticeCard
      className="border-destructive/40"
      icon={Lock}
      title="Offline POS Review restricted"
      text="Only users with Global Admin Support permission can access the offline POS review runbook, test tools, and audit records."
      action="Return to Support"
      onAction={onBack}
    />
  )
}

function PatronAppRestrictedNotice({ onBack }: { onBack: () => void }) {
  return (
    <NoticeCard
      className="border-destructive/40"
      icon={Lock}
      title="Patron app restricted"
      text="Only users with the permission to view the patron app across all clients can open this section."
      action="Back to Command Center"
      onAction={onBack}
    />
  )
}
