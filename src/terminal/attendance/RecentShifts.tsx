/*
 * Draws the shifts that its caller passes, one row for each, or nothing at all. An open shift
 * shows its start, any other its end.
 */
import { clockTime } from '@/shared/clockTime'
import type { Attended } from './staffClock'

export function RecentShifts({ shifts }: { shifts: Attended['recent'] }) {
  // The form passes an empty array until its query has answered, so no empty box flashes up before
  // that.
  if (shifts.length === 0) return null
  // A row that isn't clocked in and has no clock_out reads just "Out".
  return (
    <section aria-labelledby="recent-shifts" className="flex min-h-0 flex-col rounded-lg border">
      <h3 id="recent-shifts" className="border-b px-4 py-2.5 font-medium">
        Recent Activity
      </h3>
      <ul className="max-h-96 divide-y overflow-y-auto">
        {shifts.map(({ id, full_name, status, clock_in, clock_out }) => (
          <li key={id} className="flex min-h-11 items-center justify-between gap-3 px-4 py-2">
            <span className="truncate">{full_name || 'Staff'}</span>
            {status === 'clocked_in' ? (
              <span className="shrink-0 text-sm text-success tabular-nums">
                In since {clockTime(clock_in)}
              </span>
            ) : (
              <span className="shrink-0 text-muted-foreground text-sm tabular-nums">
                Out {clock_out && clockTime(clock_out)}
              </span>
            )}
          </li>
        ))}
      </ul>
    </section>
  )
}
