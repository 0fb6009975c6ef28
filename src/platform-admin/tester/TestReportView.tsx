import { count } from '@/shared/officeText'
import { Section } from '@/ui/page/Section'
import type { TestReport } from './aiTests'
import { TestIssueItem } from './TestIssueItem'

interface TestReportViewProps {
  report: Partial<TestReport>
  /** Said where nothing was found. */
  none: string
}

export function TestReportView({ report, none }: TestReportViewProps) {
  const { summary, issues = [], coverage } = report
  return (
    <div className="grid gap-4">
      {summary && <p className="max-w-prose">{summary}</p>}
      {issues.length > 0 ? (
        <Section title={`Issues Found (${count(issues.length)})`}>
          <ul className="divide-y border-y">
            {issues.map((issue, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a report never changes, and may tell of two issues in the same words
              <TestIssueItem key={place} issue={issue} />
            ))}
          </ul>
        </Section>
      ) : (
        <p>{none}</p>
      )}
      <div className="grid gap-4 sm:grid-cols-2">
        <Features title="Tested" features={coverage?.tested} />
        <Features title="Skipped" features={coverage?.skipped} />
      </div>
    </div>
  )
}

function Features({ title, features = [] }: { title: string; features?: readonly string[] }) {
  if (features.length === 0) return null
  return (
    <Section title={`${title} Features (${count(features.length)})`}>
      <ul className="max-h-60 overflow-y-auto text-muted-foreground">
        {features.map((feature) => (
          <li key={feature}>{feature}</li>
        ))}
      </ul>
    </Section>
  )
}
