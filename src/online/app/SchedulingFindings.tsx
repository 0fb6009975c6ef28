/*
 * Turns a branch's scheduling readiness into what the screen shows: a list of facts, and a list of
 * what is wrong or worth knowing. Nothing is judged here; issues, warnings and figures are taken
 * as they come.
 */
import { CircleAlert } from 'lucide-react'
import { count } from '@/shared/officeText'
import { State } from '@/ui/figures/State'
import type { Fact } from '@/ui/page/Facts'
import { formatWeekdays, type SchedulingReadiness } from './schedulingReadiness'

/**
 * One element used wherever a value is missing, so that all such gaps look alike.
 */
export const NOT_CONFIGURED = <State needs="now">Not configured</State>

/** What is saved for a branch. What isn't is never made up. */
export function schedulingFacts(branch: SchedulingReadiness, capacityLabel: string): Fact[] {
  // Both are compared with null, so a stored 0 would still be shown as a number. An interval of 15
  // without a capacity gives "15 min" and "Not configured".
  const { slotIntervalMinutes: interval, defaultMaxOrdersPerSlot: capacity } = branch
  // The number of blocked periods is never "Not configured", since having none is a valid answer.
  // capacityLabel lets each page name the same figure in its own words.
  return [
    {
      label: 'Trading hours',
      value: branch.hasTradingHours
        ? `Saved · open ${formatWeekdays(branch.openTradingDays)}`
        : NOT_CONFIGURED,
    },
    {
      label: 'Collection windows',
      value: branch.hasEnabledCollectionWindows ? formatWeekdays(branch.enabledWindowDays) : NOT_CONFIGURED,
    },
    { label: 'Slot interval', value: interval === null ? NOT_CONFIGURED : `${interval} min` },
    { label: capacityLabel, value: capacity === null ? NOT_CONFIGURED : `${capacity} / slot` },
    { label: 'Blocked periods', value: count(branch.blockedPeriodCount) },
  ]
}

/**
 * Issues come first, in red and with an icon, and warnings follow in muted text. Each text is also
 * the key of its line, so it may occur only once within its list.
 */
export function SchedulingFindings({ issues, warnings }: Pick<SchedulingReadiness, 'issues' | 'warnings'>) {
  return (
    <ul className="grid gap-1">
      {issues.map((issue) => (
        <li key={issue} className="flex gap-2 text-destructive">
          <CircleAlert aria-hidden className="mt-0.5 size-4 shrink-0" />
          {issue}
        </li>
      ))}
      {warnings.map((warning) => (
        <li key={warning} className="text-muted-foreground">
          {warning}
        </li>
      ))}
    </ul>
  )
}
