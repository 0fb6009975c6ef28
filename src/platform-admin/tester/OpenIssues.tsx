import { ShieldCheck } from 'lucide-react'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { EmptyState } from '@/ui/page/EmptyState'
import { Section } from '@/ui/page/Section'
import { ago } from '../support/ago'
import { type OpenIssue, scopeLabel } from './aiTests'
import { TestIssueItem } from './TestIssueItem'

interface OpenIssuesProps {
  issues: readonly OpenIssue[]
  onDismiss: (titles: readonly string[]) => void
}

export function OpenIssues({ issues, onDismiss }: OpenIssuesProps) {
  if (issues.length === 0) {
    return (
      <EmptyState
        icon={ShieldCheck}
        title="No Open Issues"
        description="All critical and high-severity issues have been resolved, or no tests have been run yet."
      />
    )
  }
  async function dismissAll() {
    const agreed = await confirm({
      title: `Dismiss all ${issues.length} issues?`,
      consequence: 'This browser shows them no more, even if a later test finds them again.',
      action: 'Clear All',
    })
    if (!agreed) return
    onDismiss(issues.map(({ title }) => title))
    notify.success('All issues dismissed')
  }
  return (
    <Section
      title="Critical & High Severity Issues Needing Attention"
      action={
        <Button size="sm" variant="outline" onClick={dismissAll}>
          Clear All
        </Button>
      }
    >
      <ul className="divide-y border-y">
        {issues.map((issue) => (
          <TestIssueItem
            key={issue.title}
            issue={issue}
            note={`${scopeLabel(issue.scope)} · First detected ${ago(issue.first_met)}`}
            action={
              <Button
                size="sm"
                variant="ghost"
                aria-label={`Dismiss ${issue.title}`}
                onClick={() => {
                  onDismiss([issue.title])
                  notify.success('Issue dismissed')
                }}
              >
                Dismiss
              </Button>
            }
          />
        ))}
      </ul>
    </Section>
  )
}
