import type { ReactNode } from 'react'
import { titled } from '@/shared/capitals'
import { State } from '@/ui/figures/State'
import type { TestIssue } from './aiTests'

const NEEDS: Record<string, 'now' | 'soon'> = { critical: 'now', high: 'now', medium: 'soon' }

const CATEGORIES: Record<string, string> = { ui: 'UI' }

interface TestIssueItemProps {
  issue: TestIssue
  /** Stands before where the issue is. */
  note?: string
  action?: ReactNode
}

export const TestIssueItem = ({ issue, note, action }: TestIssueItemProps) => (
  <li className="flex items-start gap-4 py-3">
    <div className="grid min-w-0 grow gap-1">
      <div className="flex flex-wrap items-baseline gap-x-3">
        <h3 className="font-medium">{issue.title}</h3>
        <State needs={NEEDS[issue.severity]}>{titled(issue.severity)}</State>
      </div>
      <p className="wrap-anywhere text-muted-foreground text-xs">
        {[CATEGORIES[issue.category] ?? titled(issue.category), note, issue.location]
          .filter(Boolean)
          .join(' · ')}
      </p>
      <p className="max-w-prose">{issue.description}</p>
      <p className="max-w-prose">
        <span className="text-muted-foreground">Recommendation: </span>
        {issue.recommendation}
      </p>
    </div>
    {action}
  </li>
)
