import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { useCanOpen } from '@/frame/navigation/useNavigation'
import { tabPath } from '@/frame/tabs/officePage'
import { day, money } from '@/shared/officeText'
import { sastTimeString } from '@/shared/tradingDay'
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
import { type Fact, Facts } from '@/ui/page/Facts'
import { type Closure, readTenders } from './cashUps'
import { Variance } from './Variance'

/** One day end: what was sold, how it was paid, and whether the money was there. */
export function ClosureDialog({ closure, onClose }: { closure: Closure; onClose: () => void }) {
  const { branch_id, trading_date, closed_at, card_counted, card_variance } = closure
  const report = `${tabPath('reports')}&report=daily-cashup&date=${trading_date}&store=${branch_id}`
  const canOpen = useCanOpen()
  const tenders = useTenders(closure)
  const facts: Fact[] = [
    { label: 'Turnover', value: <b>{money(closure.total_revenue)}</b> },
    ...tenders,
    { label: 'Cash Expected', value: money(closure.cash_expected) },
    { label: 'Cash Counted', value: money(closure.cash_counted) },
    {
      label: 'Cash Variance',
      value: (
        <b>
          <Variance amount={closure.variance ?? 0} />
        </b>
      ),
    },
  ]
  if (card_counted !== null) {
    facts.push(
      { label: 'Card Machine Total', value: money(card_counted) },
      {
        label: 'Card Variance',
        value: (
          <b>
            <Variance amount={card_variance ?? 0} />
          </b>
        ),
      },
    )
  }
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="max-w-md">
        <DialogHeader>
          <DialogTitle>Z-Report — {day(trading_date)}</DialogTitle>
          <DialogDescription>
            {closure.branches.name}
            {closed_at && ` · Closed ${sastTimeString(closed_at)}`}
          </DialogDescription>
        </DialogHeader>
        <DialogBody>
          <Facts facts={facts} />
        </DialogBody>
        <DialogFooter>
          {canOpen(report) && (
            <Button variant="outline" asChild>
              <Link to={report}>Full report</Link>
            </Button>
          )}
          <DialogClose asChild>
            <Button variant="outline">Close</Button>
          </DialogClose>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/** Without them the day end's own two sums say the most of it. */
function useTenders(closure: Closure): Fact[] {
  const { branch_id, trading_date, cash_sales, card_sales } = closure
  const { data, isPending } = useQuery({
    queryKey: ['day_end_closures', 'tenders', branch_id, trading_date],
    queryFn: () => readTenders(closure),
  })
  if (isPending) return [{ label: 'Payments', value: 'Loading…' }]
  if (data?.length) {
    return data.map(({ label, amount, share }) => ({ label: `${label} (${share}%)`, value: money(amount) }))
  }
  return [
    { label: 'Cash Sales', value: money(cash_sales) },
    { label: 'Card Sales', value: money(card_sales) },
  ]
}
