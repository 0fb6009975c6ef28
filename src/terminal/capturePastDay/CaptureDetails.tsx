/*
 * Asks for the past day and the reason before a historical capture goes on to the manager's PIN.
 * The parent owns the date, the reason and the verdict on whether to continue; each edit goes up
 * through a callback and comes back as a prop. DayButton turns the date into a Date for the
 * calendar and back again, and keeps nothing but whether its popover is open. Nothing is activated
 * here: the dialog ends in onContinue or onCancel.
 */
import { format } from 'date-fns'
import { CalendarDays, Clock, LoaderCircle, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { isValidHDCDate } from '@/device/historicalDayCapture'
import type { TradingDate } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { Calendar } from '@/ui/fields/Calendar'
import { dateToDay, dayToDate } from '@/ui/fields/dateText'
import { Field, type FieldAria } from '@/ui/fields/Field'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/layers/Popover'
import { Alert } from '@/ui/page/Alert'
import { ReasonField } from './ReasonField'

/**
 * Shared by the dialog and its DayButton. Days travel as TradingDate and become a Date just where
 * the calendar or the formatter needs one.
 */
interface DayChoice {
  date: TradingDate
  /**
   * Both limits can be picked themselves: from the 10th to the 20th, the calendar disables the 9th
   * and the 21st, but neither end.
   */
  earliest: TradingDate
  latest: TradingDate
  onDateChange: (date: TradingDate) => void
}

interface CaptureDetailsProps extends DayChoice {
  reason: string
  onReasonChange: (reason: string) => void
  /**
   * Shows the warning about the completed Day-End and no more. It doesn't disable the button, so
   * the parent has to let it count in mayContinue.
   */
  isClosed: boolean
  /**
   * The one condition, besides busy, that enables the continue button. The error under the date is
   * worked out apart from it, by isValidHDCDate, and blocks nothing by itself.
   */
  mayContinue: boolean
  /**
   * Blocks continuing and shows the spinner, while Cancel still works. The parent must therefore
   * expect onCancel in the middle of its work.
   */
  busy: boolean
  onContinue: () => void
  onCancel: () => void
}

export function CaptureDetails(props: CaptureDetailsProps) {
  const { date, earliest, latest, onDateChange, reason, onReasonChange, isClosed } = props
  const { mayContinue, busy, onContinue, onCancel } = props
  // Kept on one line, so that the date doesn't break at its hyphens inside the warning's text.
  const day = <span className="whitespace-nowrap">{date}</span>
  // Open for as long as it is mounted. A request to close it is handled like Cancel, and it
  // disappears when the parent stops rendering it.
  return (
    <Dialog open onOpenChange={onCancel}>
      <DialogContent className="sm:max-w-xl">
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <TriangleAlert aria-hidden className="size-5 shrink-0 text-destructive" />
            Historical Day Capture
          </DialogTitle>
          <DialogDescription>
            Capture sales for a past trading day. While active, every sale is stamped with the chosen date,
            receipts print with an <strong>HSD-</strong> prefix, and kitchen slips are suppressed.
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="grid gap-4">
          <Alert variant="destructive" title="The POS screen will turn red while HDC is on.">
            <p className="flex items-center gap-1.5">
              <Clock aria-hidden className="size-4" />
              Session auto-ends after 60 minutes.
            </p>
            <p>Only the More menu can activate this — no shortcuts.</p>
            <p>Works fully offline — sales sync on next reconnect.</p>
          </Alert>
          <Field
            label="Trading date to capture"
            error={isValidHDCDate(date) ? undefined : `Pick a past date between ${earliest} and ${latest}.`}
          >
            {(aria) => (
              <DayButton
                aria={aria}
                date={date}
                earliest={earliest}
                latest={latest}
                onDateChange={onDateChange}
              />
            )}
          </Field>
          {isClosed && (
            <Alert variant="warning" title={<>Branch Day-End already completed for {day}</>}>
              <p>
                HDC cannot be activated for a closed day. Reopen the Branch Day-End for {day} from{' '}
                <strong>More → Reports → Day-End</strong>, then return here to capture historical sales onto
                that day.
              </p>
            </Alert>
          )}
          <ReasonField
            label="Reason (audited)"
            placeholder="e.g. Terminal was offline 25–26 Aug, capturing paper slips"
            keyboardTitle="Reason for Historical Day Capture"
            reason={reason}
            onReasonChange={onReasonChange}
          />
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" size="lg" onClick={onCancel}>
            Cancel
          </Button>
          <Button variant="destructive" size="lg" disabled={!mayContinue || busy} onClick={onContinue}>
            {busy && <LoaderCircle className="animate-spin" />}
            Continue — Manager PIN
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

function DayButton({ aria, date, earliest, latest, onDateChange }: DayChoice & { aria: FieldAria }) {
  // Held here rather than left to the popover, because picking a day has to close it.
  const [open, setOpen] = useState(false)
  const day = dayToDate(date)
  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <Button {...aria} variant="outline" size="lg" className="justify-start px-4">
          <CalendarDays />
          {format(day, 'EEEE, dd MMM yyyy')}
        </Button>
      </PopoverTrigger>
      <PopoverContent align="start" className="w-auto p-3">
        <Calendar
          mode="single"
          autoFocus
          defaultMonth={day}
          selected={day}
          disabled={[{ before: dayToDate(earliest) }, { after: dayToDate(latest) }]}
          onSelect={(picked) => {
            // In single mode a click on the day already selected gives undefined. The date then
            // stays as it is, and the popover closes all the same.
            if (picked) onDateChange(dateToDay(picked))
            setOpen(false)
          }}
        />
      </PopoverContent>
    </Popover>
  )
}
