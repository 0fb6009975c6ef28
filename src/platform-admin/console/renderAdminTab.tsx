import { CircleAlert, Lock } from 'lucide-react'
import type { ReactNode } from 'react'
import { NoticeCard } from '@/backoffice/tabs/NoticeCard'
import { findTab, isBuilt, type TabPlace } from '@/backoffice/tabs/officeTabs'
import { TabPage } from '@/backoffice/tabs/TabPage'
import { PageSkeleton } from '@/core/routes/PageSkeleton'

interface Answer {
  hasPermission: boolean
  isLoading: boolean
}

interface ConsoleRights {
  support: Answer
  patronApp: Answer
}

/** The page of the console that the address names, for whoever may see it. */
export function renderAdminTab(place: TabPlace, rights: ConsoleRights): ReactNode {
  const tab = findTab('admin', place.tab)
  if (!tab || !isBuilt(tab)) {
    return <UnknownTabNotice tab={place.tab} onBack={() => place.openTab('analytics')} />
  }
  const page = <TabPage tab={tab} place={place} />
  if (tab.key === 'offline-pos-review') {
    return gated(
      rights.support,
      page,
      <OfflineReviewRestrictedNotice onBack={() => place.openTab('support')} />,
    )
  }
  if (tab.key.startsWith('patron-app-')) {
    return gated(
      rights.patronApp,
      page,
      <PatronAppRestrictedNotice onBack={() => place.openTab('analytics')} />,
    )
  }
  return page
}

function gated({ hasPermission, isLoading }: Answer, page: ReactNode, refusal: ReactNode): ReactNode {
  if (isLoading) return <PageSkeleton />
  return hasPermission ? page : refusal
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
