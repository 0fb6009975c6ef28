/*
 * Shows how many clients joined within each length of time as a row of buttons. It keeps no state:
 * the parent hands in the counts and the chosen length, and a click only reports the days back
 * through onChoose, with 0 standing for all time.
 */
import { count } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import { CARD } from '@/ui/ground'
import { WINDOWS } from './clients'

interface WindowCardProps {
  /**
   * Keyed by the days of WINDOWS. Undefined while there are no figures yet; the buttons are shown
   * and can be clicked even then.
   */
  counts: ReadonlyMap<number, number> | undefined
  /** Null where another list is open. */
  chosen: number | null
  onChoose: (days: number) => void
}

/** How many clients are new, for each length of time. */
export const WindowCard = ({ counts, chosen, onChoose }: WindowCardProps) => (
  <div className={cn(CARD, 'min-w-0 p-3 max-lg:order-last max-lg:col-span-2')}>
    <dt className="min-h-7 text-muted-foreground">New Clients — click a window</dt>
    <dd className="-mx-1.5 grid grid-cols-4 gap-1 sm:grid-cols-8">
      {WINDOWS.map(({ days, short, label }) => (
        <button
          key={days}
          type="button"
          aria-pressed={days === chosen}
          title={label}
          onClick={() => onChoose(days)}
          className="pressable focus-ring rounded-md px-1 py-1 text-center hover:bg-muted aria-pressed:bg-primary aria-pressed:text-primary-foreground"
        >
          <span className="block font-semibold text-base tabular-nums">{count(counts?.get(days))}</span>
          <span className="block text-xs">{short}</span>
        </button>
      ))}
    </dd>
  </div>
)
