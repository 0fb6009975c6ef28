import { useQuery } from '@tanstack/react-query'
import { CountFigure } from '@/ui/CountFigure'
import { FigureRow } from '@/ui/Figure'
import { LoadError } from '@/ui/LoadError'
import { PageHeader } from '@/ui/PageHeader'
import { TabbedSections } from '@/ui/TabbedSections'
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
      <FigureRow>
        <CountFigure {...figure} label="Total Runs" count={figures?.runs} note="Kept in the history" />
        <CountFigure {...figure} label="Failed" count={figures?.failed} note="Of these runs" />
        <CountFigure {...figure} label="Warnings" count={figures?.warnings} note="Of these runs" />
        <CountFigure {...figure} label="Open Issues" count={issues?.length} note="Critical and high" />
      </FigureRow>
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
