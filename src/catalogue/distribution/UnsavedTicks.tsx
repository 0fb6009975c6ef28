/*
 * Shows how many ticks are pending beside a discard and a save button, all taken from the one
 * `ticks` object it is given. It keeps no state of its own; during a save both buttons are
 * disabled.
 */
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { FootBar } from '@/ui/FootBar'
import type { TicksState } from './useTicks'

/** Stands at the foot of the page while something is ticked that isn't saved. */
export function UnsavedTicks({ ticks, saveLabel }: { ticks: TicksState; saveLabel: string }) {
  const { isSaving } = ticks
  // A running save keeps the bar up even at a count of 0.
  if (ticks.count === 0 && !isSaving) return null
  return (
    <FootBar className="-mx-4 lg:-mx-6 max-sm:mx-0">
      <p className="mr-auto font-semibold tabular-nums">
        {isSaving
          ? `${count(ticks.saved)} of ${count(ticks.count)} saved`
          : `${count(ticks.count)} unsaved change(s)`}
      </p>
      <Button variant="ghost" disabled={isSaving} onClick={ticks.discard}>
        Discard
      </Button>
      <Button disabled={isSaving} onClick={ticks.save}>
        {isSaving ? 'Saving…' : saveLabel}
      </Button>
    </FootBar>
  )
}
