/*
 * Shows the cash-up of a chosen day and prints it again. The date drives the query, which runs
 * only while the dialog is open and a day is chosen. Its result goes to an inner component that
 * builds the sections and draws them through ReportSections, under the id the print button later
 * uses. A day with neither a closing nor sales gets a sentence in place of a report.
 */
import { useQuery } from '@tanstack/react-query'
import { Printer } from 'lucide-react'
import { useMemo, useState } from 'react'
import { generationTime } from '@/frame/output/paperLook'
import { printReport } from '@/frame/output/printReport'
import { dateTime } from '@/shared/officeText'
import { sastDateString, type TradingDate } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { type DayEndState, readDayEnd } from '../closeDay'
import { longDay } from './dayNames'
import { reprintedReport } from './dayReport'
import { ReportSections } from './ReportSections'

interface ReprintDialogProps {
  branchId: string
  open: boolean
  onClose: () => void
}

/**
 * Shared by the drawn report and the call to `printReport`, which finds the report by it.
 */
const REPORT_ID = 'reprint-slip'
const TITLE = 'Cash-up Report — Reprint'

/** A day's cash-up once more, or what was sold on a day that nobody has closed. */
export function ReprintDialog({ branchId, open, onClose }: ReprintDialogProps) {
  // Empty until a day is picked. That keeps the query from running and hides all that depends on a
  // day.
  const [date, setDate] = useState<TradingDate | ''>('')
  // Branch and date are part of the key, so each day is cached by itself. Invalidating the shorter
  // key `['day_end_closures', branchId]` reaches this query too.
  const { data, error, refetch } = useQuery({
    queryKey: ['day_end_closures', branchId, date, 'reprint'],
    queryFn: () => readDayEnd(branchId, date),
    enabled: open && date !== '',
  })
  // The count stored with the closing goes before the live one. `??` keeps a stored 0, and the
  // print button is then hidden, as it is while nothing has been loaded.
  const transactions = data && (data.closed?.transaction_count ?? data.figures.sales.sales_count)
  return (
    <Dialog open={open} onOpenChange={(next) => next || onClose()}>
      <DialogContent aria-describedby={undefined} className="max-w-2xl">
        <DialogHeader>
          <DialogTitle>Reprint Previous Cash-up</DialogTitle>
        </DialogHeader>
        <DialogBody className="grid content-start gap-6">
          <Field label="Select Date" className="max-w-64">
            {(aria) => <DateField {...aria} value={date} max={sastDateString()} onValueChange={setDate} />}
          </Field>
          {error && !data && <LoadError what="This day" error={error} onRetry={refetch} />}
          {date && !data && !error && <Skeleton className="h-40" />}
          {date && data && <Reprint state={data} />}
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            Close
          </Button>
          {date && Boolean(transactions) && (
            <Button onClick={() => void printReport(REPORT_ID, TITLE)}>
              <Printer />
              Print A4 Slip
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

function Reprint({ state }: { state: DayEndState }) {
  // Must stand before the early return below, since hooks have to run in the same order on each
  // render. Keeping the array until `state` changes also spares ReportSections from registering
  // its tables again on its account.
  const sections = useMemo(() => reprintedReport(state), [state])
  // Both conditions are needed: a day that was closed without a single sale still has a report to
  // show.
  if (!state.closed && state.figures.sales.sales_count === 0) return <p>No sales data found for this date</p>
  const subtitle = `REPRINT — Reprinted: ${generationTime()}`
  const closedAt = state.closed?.closed_at
  // The second line appears only if there is a closing time, so an unclosed day is headed by its
  // date alone.
  const head = {
    title: TITLE,
    lines: [longDay(state.tradingDate), ...(closedAt ? [`Closed: ${dateTime(closedAt)}`] : [])],
  }
  return <ReportSections id={REPORT_ID} title={TITLE} day={state} {...{ sections, head, subtitle }} />
}
