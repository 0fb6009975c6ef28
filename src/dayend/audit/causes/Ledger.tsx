import { count, day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/confirm'
import { useSave } from '@/ui/record/useSave'
import { Section } from '@/ui/Section'
import { notify } from '@/ui/toast'
import {
  BALANCES,
  type BalanceIssue,
  type DailyBalance,
  postedText,
  postMissing,
  salesText,
} from '../balances'
import { IssueTable } from '../IssueTable'

export function Ledger({ row, issues }: { row: DailyBalance; issues: BalanceIssue[] }) {
  const { branch_id: branchId, trading_date: date } = row
  const post = useSave(() => postMissing(branchId, [date]), {
    failure: 'Not all was posted',
    refresh: [BALANCES],
    onSaved: (result) => notify[result.failed ? 'warning' : 'success'](postedText(result)),
  })
  const change = issues.reduce((sum, { total, posted }) => sum + total - posted, 0)
  return (
    <Section
      title="Not in the ledger as it was sold"
      note={
        row.unbanked
          ? `The cash deposit of the day end could not be posted: ${row.unbanked}`
          : 'Each sale is posted when it is paid. These could not be, or were changed since.'
      }
      action={
        <Button
          size="sm"
          variant="outline"
          disabled={post.isPending}
          onClick={async () => {
            const agreed = await confirm({
              title: `Post ${day(date)} to the ledger?`,
              consequence: `${count(issues.length)} ${issues.length === 1 ? 'sale is' : 'sales are'} posted${row.unbanked ? ', and the cash deposit' : ''}. Revenue and VAT change by ${money(change)}. What was posted otherwise is reversed first.`,
              action: 'Post',
            })
            if (agreed) post.mutate()
          }}
        >
          {post.isPending ? 'Reposting…' : `Repost ${salesText(issues.length)} to GL`}
        </Button>
      }
    >
      {issues.length > 0 && (
        <IssueTable issues={issues} other="Posted" amountOf={(issue) => issue.posted} withReason />
      )}
    </Section>
  )
}
