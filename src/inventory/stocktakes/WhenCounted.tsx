import { useState } from 'react'
import { dateTime } from '@/shared/officeText'
import { sastDateString, sastTimeString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'

/** Undefined for who counts at this moment. */
export type Moment = string | undefined

interface WhenCountedProps {
  /** No count of this stocktake is older. */
  startedAt: string
  /** When the photo was taken. */
  proposed?: string
  /** A photo shows paper, and nobody types while he counts. */
  onPaper: boolean
  onAnswer: (moment: Moment | null) => void
}

/** The shop has gone on selling since a sheet was filled in: its counts are measured against the stock of that moment. */
export function WhenCounted({ startedAt, proposed, onPaper, onAnswer }: WhenCountedProps) {
  const [day, setDay] = useState(sastDateString(proposed ?? new Date()))
  const [time, setTime] = useState(proposed ? sastTimeString(proposed) : '')
  const at = day && time ? new Date(`${day}T${time}:00+02:00`) : null
  // The clock shows minutes: the count may have begun in this one.
  const isEarly = at !== null && at.getTime() + 60_000 <= new Date(startedAt).getTime()
  const isLate = at !== null && at.getTime() > Date.now()
  const problem = isEarly
    ? `This stocktake began on ${dateTime(startedAt)}`
    : isLate
      ? 'This is still to come'
      : undefined
  const isGood = at !== null && !problem
  return (
    <Dialog open onOpenChange={() => onAnswer(null)}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>When was this counted?</DialogTitle>
          <DialogDescription>
            {onPaper
              ? 'What was sold since then is taken off by itself. It is asked once.'
              : 'A count sheet was printed. If you are typing it in, say when the shelves were counted: what was sold since then is taken off by itself.'}
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="grid grid-cols-2 gap-4">
          <Field label="Day">{(aria) => <DateField {...aria} value={day} onValueChange={setDay} />}</Field>
          <Field label="Time" error={problem}>
            {(aria) => <Input {...aria} type="time" value={time} onValueChange={setTime} />}
          </Field>
        </DialogBody>
        <DialogFooter>
          {!onPaper && (
            <Button variant="outline" onClick={() => onAnswer(undefined)}>
              I am counting now
            </Button>
          )}
          <Button disabled={!isGood} onClick={() => onAnswer(at!.toISOString())}>
            It was counted then
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
