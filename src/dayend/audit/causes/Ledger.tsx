import { useState } from 'react'
import { count, day, money } from '@/shared/officeText'
import { addDays, sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import {
  BALANCES,
  type BalanceIssue,
  type DailyBalance,
  type Posted,
  postedText,
  postMissing,
  salesText,
} from '../balances'
import { IssueTable } from '../IssueTable'

const say = (result: Posted) => notify[result.failed ? 'warning' : 'success'](postedText(result))

export function Ledger({ row, issues }: { row: DailyBalance; issues: BalanceIssue[] }) {
  return (
    <>
      {(issues.length > 0 || row.unbanked) && <Unposted row={row} issues={issues} />}
      {row.closure_vs_ledger_ok && <Vat row={row} />}
      <RepostMonth branchId={row.branch_id} isNeeded={!row.closure_vs_ledger_ok} />
    </>
  )
}

function Unposted({ row, issues }: { row: DailyBalance; issues: BalanceIssue[] }) {
  const { branch_id: branchId, trading_date: date } = row
  const post = useSave(() => postMissing(branchId, [date]), {
    failure: 'Not all was posted',
    refresh: [BALANCES],
    onSaved: say,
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
          {post.isPending
            ? 'Reposting…'
            : issues.length > 0
              ? `Repost ${salesText(issues.length)} to GL`
              : 'Repost the deposit to GL'}
        </Button>
      }
    >
      {issues.length > 0 && <IssueTable issues={issues} compared="ledger" />}
    </Section>
  )
}

/** Whoever looks into the account of the sales finds less there than was taken. */
function Vat({ row }: { row: DailyBalance }) {
  const shown = row.has_closure ? 'Cash-Up' : 'Sales'
  const total = row.has_closure ? row.closure_total + row.next_day_total : row.sales_total
  const isAll = Math.abs(row.ledger_revenue + row.ledger_vat - total) <= 0.01
  if (Math.abs(row.ledger_vat) < 0.005 || !isAll) return null
  return (
    <Alert title="What account 4100 lacks is VAT, not missing sales.">
      {shown} {row.has_closure ? 'shows' : 'show'} the VAT-inclusive total ({money(total)}) while the ledger
      revenue account (4100) holds the VAT-exclusive figure ({money(row.ledger_revenue)}). Output VAT (
      {money(row.ledger_vat)}) sits in account 2200. Add them together and they match.
    </Alert>
  )
}

const MONTH = 30

/** A safety net: what the ledger has already stays as it is. */
function RepostMonth({ branchId, isNeeded }: { branchId: string; isNeeded: boolean }) {
  const [done, setDone] = useState(0)
  const today = sastDateString()
  const days = Array.from({ length: MONTH }, (_, place) => addDays(today, place - MONTH + 1))
  const post = useSave(() => postMissing(branchId, days, setDone), {
    failure: 'Not all was posted',
    refresh: [BALANCES],
    onSaved: say,
  })
  return (
    <Alert
      title={isNeeded && 'How to fix'}
      actions={
        <Button
          size="sm"
          variant="outline"
          disabled={post.isPending}
          onClick={async () => {
            const agreed = await confirm({
              title: 'Repost the last 30 days?',
              consequence: `Each sale and deposit from ${day(days[0])} on that the ledger lacks is posted once, and what it holds otherwise is reversed and posted anew. Sales, payments and stock stay as they are.`,
              action: 'Repost',
            })
            if (agreed) post.mutate()
          }}
        >
          {post.isPending ? `Reposting day ${done + 1} of ${MONTH}…` : 'Repost last 30 days'}
        </Button>
      }
    >
      {isNeeded ? 'Run' : 'You can still run'} the safety-net repost to make sure every sale in the last 30
      days has a GL entry.
    </Alert>
  )
}
