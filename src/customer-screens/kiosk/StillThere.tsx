/*
 * Asks an idle guest whether he is still there, over a bar that runs out in `KIOSK_QUESTION_MS`.
 * The bar is mere show: no timer runs here, and `isAsking` alone opens and closes the dialog.
 */
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'
import { KIOSK_QUESTION_MS } from './kioskDefaults'

/** Any touch is an answer; the page hears it. */
export function StillThere({ isAsking, onLeave }: { isAsking: boolean; onLeave: () => void }) {
  // Without `onOpenChange` the dialog cannot close itself. The button to stay has no handler
  // either: its touch has to reach the page, which then turns `isAsking` off.
  return (
    <AlertDialog open={isAsking}>
      <AlertDialogContent className="gap-6 rounded-lg text-center">
        <div className="grid gap-2">
          <AlertDialogTitle className="text-3xl">Still there?</AlertDialogTitle>
          <AlertDialogDescription className="text-lg">
            Touch the screen to keep your order.
          </AlertDialogDescription>
        </div>
        <div aria-hidden className="h-2 overflow-hidden rounded-full bg-key">
          <div
            className="h-full origin-left animate-run-out bg-foreground"
            style={{ animationDuration: `${KIOSK_QUESTION_MS}ms` }}
          />
        </div>
        <div className="grid grid-cols-2 gap-3">
          <AlertDialogCancel className="mt-0 h-18 text-lg" onClick={onLeave}>
            Start Over
          </AlertDialogCancel>
          <AlertDialogAction className="h-18 text-lg">I'm still here</AlertDialogAction>
        </div>
      </AlertDialogContent>
    </AlertDialog>
  )
}
