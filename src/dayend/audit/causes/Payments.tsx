import { Section } from '@/ui/Section'
import type { BalanceIssue } from '../balances'
import { IssueTable } from '../IssueTable'

export function Payments({ issues }: { issues: BalanceIssue[] }) {
  return (
    <Section title="Payments don’t add up to the sale">
      <IssueTable issues={issues} other="Paid" amountOf={(issue) => issue.paid} />
    </Section>
  )
}
