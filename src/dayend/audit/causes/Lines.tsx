import { count, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import {
  BALANCES,
  type BalanceIssue,
  type DailyBalance,
  fixLines,
  previewLineFix,
  salesText,
} from '../balances'
import { IssueTable } from '../IssueTable'

export function Lines({ row, issues }: { row: DailyBalance; issues: BalanceIssue[] }) {
  const { branch_id: branchId, trading_date: date } = row
  const fix = useSave(() => fixLines(branchId, date), {
    success: (fixed) =>
      fixed.length > 0
        ? `Auto-fixed ${count(fixed.length)} sale item ${fixed.length === 1 ? 'mismatch' : 'mismatches'}`
        : 'No Sales vs Items mismatches found',
    failure: 'Auto-fix failed',
    refresh: [BALANCES],
  })
  const ask = useSave(() => previewLineFix(branchId, date), {
    failure: 'Auto-fix failed',
    async onSaved(planned) {
      if (planned.length === 0) {
        notify.info('Nothing can be put right by itself', {
          description: 'The payments of these sales differ from their totals too. Correct those first.',
        })
        return
      }
      const added = planned.filter((sale) => sale.added !== 0)
      const sum = added.reduce((total, sale) => total + sale.added, 0)
      const agreed = await confirm({
        title: `Put the lines of ${salesText(planned.length)} right?`,
        consequence: (
          <ul className="list-disc pl-4">
            {planned.length > added.length && (
              <li>
                {salesText(planned.length - added.length)}: amounts are worked out anew from price and
                quantity
              </li>
            )}
            {added.length > 0 && (
              <li>
                {salesText(added.length)}: a line “Balance Audit Adjustment” is added, {money(sum)} in all
              </li>
            )}
            <li>What customers paid, and the stock, stay as they are.</li>
          </ul>
        ),
        action: 'Put right',
      })
      if (agreed) fix.mutate()
    },
  })
  return (
    <Section
      title="Lines don’t add up to the sale"
      note="What was charged stands; the goods behind it are missing or were changed since."
      action={
        <Button
          size="sm"
          variant="outline"
          disabled={ask.isPending || fix.isPending}
          onClick={() => ask.mutate()}
        >
          {fix.isPending ? 'Auto-fixing…' : 'Auto fix Sales vs Items'}
        </Button>
      }
    >
      <IssueTable issues={issues} compared="items" />
    </Section>
  )
}
