import { useQuery } from '@tanstack/react-query'
import { CountCard } from '@/ui/figures/CountCard'
import { StatRow } from '@/ui/figures/StatCard'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { testFigures } from './aiTests'
import { OpenIssues } from './OpenIssues'
import { RunTest, useTestRun } from './RunTest'
import { TestHistory } from './TestHistory'
import { useDismissedIssues } from './useDismissedIssues'

/** Has a model review a part of the system, and keeps what it found. Embedded, it stands on another page. */
export default function AiTester({ embedded }: { embedded?: boolean }) {
  const { data: figures, error, refetch } = useQuery(testFigures)
  const { isDismissed, dismiss, forget } = useDismissedIssues()
  const test = useTestRun()
  const issues = figures?.issues.filter(({ title }) => !isDismissed(title))
  const figure = { failed: error !== null }
  const unread = error && <LoadError what="The test history" error={error} onRetry={refetch} />
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      {!embedded && <PageHeader title="AI Tester" />}
      <StatRow>
        <CountCard {...figure} label="Total Runs" count={figures?.runs} sub="Kept in the history" />
        <CountCard {...figure} label="Failed" count={figures?.failed} sub="Of these runs" />
        <CountCard {...figure} label="Warnings" count={figures?.warnings} sub="Of these runs" />
        <CountCard {...figure} label="Open Issues" count={issues?.length} sub="Critical and high" />
      </StatRow>
      <TabbedSections
        tabs={[
          { value: 'run', label: 'Run Test', content: <RunTest {...test} /> },
          {
            value: 'issues',
            label: 'Open Issues',
            badge: issues?.length,
            content: issues ? <OpenIssues issues={issues} onDismiss={dismiss} /> : unread,
          },
          {
            value: 'history',
            label: 'History',
            badge: figures?.runs,
            content: (
              <TestHistory runs={figures?.runs ?? 0} newest={figures?.newest ?? null} onCleared={forget} />
            ),
          },
        ]}
      />
    </div>
  )
}
