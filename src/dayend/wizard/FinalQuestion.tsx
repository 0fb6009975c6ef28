/*
 * Asks how the branch is to be treated once its trading day is closed, and reports one of three
 * answers. True closes the branch for today, false closes the day but keeps the branch selling,
 * and null cancels. It keeps no state and closes nothing itself: the wizard opens it for a running
 * day, while a past day is closed without it.
 */
import type { TradingDate } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import {
  AlertDialog,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'
import { longDay } from './dayNames'

interface FinalQuestionProps {
  /**
   * Set by the parent alone. It has to turn false after an answer, Cancel included, or the dialog
   * stays on the screen.
   */
  open: boolean
  tradingDate: TradingDate
  /** Whether the branch closes for today. Null: nothing is closed. */
  onAnswer: (closesBranch: boolean | null) => void
}

export function FinalQuestion({ open, tradingDate, onAnswer }: FinalQuestionProps) {
  // The default action of Escape is prevented, so that leaving takes a deliberate press of one of
  // the buttons.
  return (
    <AlertDialog open={open}>
      <AlertDialogContent className="max-w-2xl" onEscapeKeyDown={(event) => event.preventDefault()}>
        <AlertDialogHeader>
          <AlertDialogTitle>Branch Day-End — Final Step</AlertDialogTitle>
          <AlertDialogDescription asChild>
            <div>
              <p>
                Confirm whether this current trading day should lock the branch, or stay open for more
                trading.
              </p>
              <p className="mt-2">
                You're about to finalise the Branch Day-End for{' '}
                <strong className="text-foreground">{longDay(tradingDate)}</strong>. Choose how the branch
                should be treated after this closure:
              </p>
              <ul className="mt-2 list-disc pl-5">
                <li>
                  <strong className="text-foreground">Close Branch for Today</strong> — branch is shut for the
                  day, no further trading until tomorrow.
                </li>
                <li>
                  <strong className="text-foreground">Proceed with Branch Day-End</strong> — close the trading
                  day but keep the branch available for late/next-shift sales.
                </li>
              </ul>
            </div>
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <Button variant="outline" onClick={() => onAnswer(null)}>
            Cancel
          </Button>
          <Button variant="outline" onClick={() => onAnswer(false)}>
            Proceed with Branch Day-End
          </Button>
          <Button onClick={() => onAnswer(true)}>Close Branch for Today</Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
