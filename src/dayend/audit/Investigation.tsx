import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Alert } from '@/ui/page/Alert'
import { FactRow } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import {
  type BalanceCheck,
  type BalanceIssue,
  type CheckKind,
  checksOf,
  type DailyBalance,
  differenceText,
} from './balances'
import { CashUp } from './causes/CashUp'
import { Ledger } from './causes/Ledger'
import { Lines } from './causes/Lines'
import { Payments } from './causes/Payments'
import { TerminalPullPanel } from './TerminalPullPanel'
import { useBalanceIssues } from './useBalanceIssues'

const WORDS: Record<CheckKind, { about: string; fix?: string }> = {
  items: {
    about:
      "Line-item subtotals don't add up to the sale header total. Usually caused by an item being edited or a modifier subtotal not persisted.",
    fix: 'Use Auto fix to recalculate item subtotals and create a Balance Audit Adjustment item where a paid sale has no saved item rows.',
  },
  payments: {
    about:
      "Payments recorded on the sale don't add up to the sale total. Usually caused by a split payment failure or a refund without a linked negative payment.",
    fix: 'Ask whoever took the money, compare the card slips, and add the payments that are missing. For refunds, ensure a matching negative payment exists. A voucher counts only where one was redeemed.',
  },
  closure: {
    about:
      'The closed cash-up total for the day is different from what reached the cloud. Almost always an offline queue that never flushed, or sales posted after close.',
    fix: 'Boot the offline terminal(s) with the missing queue and let them replay it. If the terminal was wiped, manually reconcile the closure totals against the printed Z-read.',
  },
  ledger: {
    about:
      'One or more sales for the day were never posted to the General Ledger. Repost them to bring the ledger back in line.',
  },
}

interface InvestigationProps {
  row: DailyBalance
  kind: CheckKind | null
  onClose: () => void
}

/** What makes two figures of a day differ, and how to mend it. */
export function Investigation({ row, kind, onClose }: InvestigationProps) {
  return (
    <Dialog open={kind !== null} onOpenChange={(open) => open || onClose()}>
      {kind && (
        <DialogContent className="max-w-3xl">
          <Opened row={row} check={checksOf(row).find((check) => check.kind === kind)!} />
        </DialogContent>
      )}
    </Dialog>
  )
}

function Opened({ row, check }: { row: DailyBalance; check: BalanceCheck }) {
  const { kind, label, ok, value, against } = check
  const { about, fix } = WORDS[kind]
  // The ledger is held against each sale, and the day end may have counted others.
  const isCashUpOff = kind === 'ledger' && Math.abs(against - (value ?? 0)) > 0.01
  const agrees = isCashUpOff
    ? 'The ledger has each sale as it was sold. What differs is the cash-up: open “Sales vs Cash-Up”.'
    : 'These figures agree. There is nothing to fix.'
  return (
    <>
      <DialogHeader>
        <DialogTitle>{ok ? label : `${label} mismatch`}</DialogTitle>
        <DialogDescription>{ok ? agrees : about}</DialogDescription>
      </DialogHeader>
      <DialogBody className="grid content-start gap-4">
        <Compared check={check} />
        {(!ok || kind === 'ledger') && <Causes row={row} kind={kind} />}
        {!ok && fix && <Alert title="How to fix">{fix}</Alert>}
        {kind === 'closure' && <TerminalPullPanel branchId={row.branch_id} />}
      </DialogBody>
      <DialogFooter>
        <DialogClose asChild>
          <Button variant="outline">Close</Button>
        </DialogClose>
      </DialogFooter>
    </>
  )
}

function Compared({ check: { kind, value, against } }: { check: BalanceCheck }) {
  return (
    <FactRow
      className="sm:grid-cols-3 xl:grid-cols-3"
      facts={[
        { label: kind === 'ledger' ? 'Left: Cash-Up' : 'Left: Sales', value: money(against) },
        { label: `Right: ${RIGHT[kind]}`, value: money(value) },
        { label: 'Variance', value: <strong>{differenceText(against - (value ?? 0))}</strong> },
      ]}
    />
  )
}

const RIGHT = { items: 'Items', payments: 'Payments', closure: 'Cash-Up', ledger: 'Ledger' }

function Causes({ row, kind }: { row: DailyBalance; kind: CheckKind }) {
  const { data, error, refetch } = useBalanceIssues(row)
  if (error && !data) return <LoadError what="The sales behind it" error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="h-40" />
  const where = (is: (issue: BalanceIssue) => boolean) => data.filter(is)
  if (kind === 'closure') return <CashUp row={row} issues={data} />
  if (kind === 'ledger') return <Ledger row={row} issues={where((issue) => issue.differs_in_books)} />
  const issues = where((issue) => (kind === 'items' ? issue.differs_in_goods : issue.differs_in_payments))
  if (issues.length === 0) return <NoneFound />
  return kind === 'items' ? <Lines row={row} issues={issues} /> : <Payments row={row} issues={issues} />
}

const NoneFound = () => (
  <p className="text-muted-foreground">
    No offending rows found at row-level. The variance may be caused by rounding or a header-only correction.
  </p>
)
