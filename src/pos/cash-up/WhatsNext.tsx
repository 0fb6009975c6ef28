/*
 * Asks how to go on once a drawer count has been saved: with the day end, with a new shift, or
 * with another count. The shift and its cash figures come as the input of the cashUpDone dialog.
 * Each answer is passed on to the function that does the work.
 */
import { useState } from 'react'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import {
  AlertDialog,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'
import { useTill, useTillDialog } from '../till/useTill'
import { countDrawer, openNewShift } from './cashUp'
import { combinedDays } from './combinedDays'
import { signedAmount } from './count'
import { beginDayEnd } from './dayEnd'
import { answerLastCount } from './lastCount'
import { findMissedDays } from './missedDays'

/** After a count. There is no way back to the till: its shift is closed. */
export function WhatsNext() {
  const till = useTill()
  const { open, input } = useTillDialog('cashUpDone')
  const [isLeaving, setLeaving] = useState(false)
  if (!input) return null
  const { shift, cash } = input

  // The search for missed days ends before the dialog closes. If it fails, that counts as none
  // missed, so the day end still begins. Without a plan or a missed day, beginDayEnd gets
  // undefined as its date.
  async function closeDay() {
    // A day that was missed goes first, unless a manager lets this day end cover it.
    const plan = combinedDays(till) ? null : await findMissedDays(till).catch(() => null)
    till.close('cashUpDone')
    answerLastCount(till)
    beginDayEnd(till, plan?.missedDates[0])
  }
  async function leave() {
    // Disables all three answers while the shift is handed over. The finally frees them after a
    // failure as well, so another choice remains possible.
    setLeaving(true)
    await openNewShift(till).finally(() => setLeaving(false))
  }
  async function countAgain() {
    till.close('cashUpDone')
    // The shift comes from the dialog's input, because the till itself has none any more once the
    // count is saved.
    await countDrawer(till, shift)
  }
  // Escape is stopped so that one of the buttons has to be chosen. Only a shortage turns red, a
  // surplus doesn't.
  return (
    <AlertDialog open={open}>
      <AlertDialogContent onEscapeKeyDown={(event) => event.preventDefault()}>
        <AlertDialogHeader>
          <AlertDialogTitle>Cash-up complete — what's next?</AlertDialogTitle>
          <AlertDialogDescription asChild>
            <div className="grid gap-3">
              <p className="tabular-nums">
                Counted {money(cash.counted)} vs expected {money(cash.expected)} (variance{' '}
                <span className={cn('whitespace-nowrap', cash.variance < 0 && 'text-destructive')}>
                  {signedAmount(cash.variance, 'R0.00')}
                </span>
                ).
              </p>
              <p>
                Do you want to finish the trading day (Day-End) or close this shift and let the next user open
                a fresh shift?
              </p>
            </div>
          </AlertDialogDescription>
        </AlertDialogHeader>
        <div className="grid gap-2">
          <Button size="lg" disabled={isLeaving} onClick={() => void closeDay()}>
            Proceed with Day-End
          </Button>
          <Button size="lg" variant="outline" disabled={isLeaving} onClick={() => void leave()}>
            {isLeaving ? 'Closing the shift …' : 'Open New Shift'}
          </Button>
          <Button size="lg" variant="outline" disabled={isLeaving} onClick={() => void countAgain()}>
            Count Again
          </Button>
        </div>
      </AlertDialogContent>
    </AlertDialog>
  )
}
