/*
 * Draws the notices around a cash count: alerts about the shift's age, its trading window and the
 * desktop program, and small print on what the figures cover. Both parts take the shift from the
 * caller and read the shell's version through the same cached query. The alerts appear as their
 * conditions are met, independently of each other, so several can stand together.
 */
import { useQuery } from '@tanstack/react-query'
import { APP_VERSION } from '@/core/appVersion'
import { getDesktopDiagnostics } from '@/core/shell/desktopBridge'
import { isDesktop } from '@/core/shell/platform'
import { formatHoursOpen, type TradingWindowStatus } from '@/dayend/tradingWindow'
import { backendNow } from '@/device/backendClock'
import { clockTime } from '@/shared/clockTime'
import { dateTime, day } from '@/shared/officeText'
import { compareVersions } from '@/shared/versions'
import type { Drawer, Shift } from '@/terminal/cashup/drawer'
import { shellVersionOf } from '@/terminal/device/terminalReport'
import { Alert } from '@/ui/page/Alert'
import { DidYouKnowTip } from '@/ui/page/DidYouKnowTip'
import { windowOfShift } from './missedDays'

/**
 * Has a heading for every level but 'ok', which shows no alert. A level added to the type won't
 * compile until it has a heading here.
 */
const HEADINGS: Record<Exclude<TradingWindowStatus['level'], 'ok'>, string> = {
  'soft-warn': 'Approaching 24h trading window',
  'hard-lock': 'Trading window exceeded — cash-up required',
  'manager-override': 'Manager override required — multiple missed day-ends',
}

const DAY_MS = 24 * 60 * 60 * 1000

/**
 * Needs an openedAt that Date.parse can read. From anything else the age is NaN, which is never
 * greater than a day, so the alert for a long shift would stay away.
 */
const ageOf = ({ openedAt }: Shift) => backendNow().getTime() - Date.parse(openedAt)
/**
 * A day that has begun counts in full: 30 hours are 1.25 days and give 2. It is used only for
 * shifts older than 24 hours, so the result is at least 2 and the plural in the title fits.
 */
const daysOf = (shift: Shift) => Math.ceil(ageOf(shift) / DAY_MS)

/**
 * Undefined while it loads and outside the desktop program, where the query is disabled. The
 * callers show nothing for that or for null. Network mode 'always' lets it run offline, where a
 * query would otherwise be paused.
 */
const useShellVersion = () =>
  useQuery({
    queryKey: ['shell version'],
    // React Query doesn't accept undefined as a result, so a version that isn't known becomes
    // null.
    queryFn: async () => shellVersionOf(await getDesktopDiagnostics()) ?? null,
    enabled: isDesktop(),
    networkMode: 'always',
  }).data

/** What may make a count look wrong. None of it keeps anybody from submitting. */
export function CountWarnings({ shift }: { shift: Shift }) {
  // Because the key begins with 'day_end_closures', invalidating that prefix refreshes this status
  // too.
  const { data: status } = useQuery({
    queryKey: ['day_end_closures', shift.id, 'trading window'],
    queryFn: () => windowOfShift(shift),
    networkMode: 'always',
  })
  const shellVersion = useShellVersion()
  // A night that goes on past midnight is one day for whoever works in it.
  const isLong = ageOf(shift) > DAY_MS
  return (
    <>
      {status && status.level !== 'ok' && (
        <Alert
          variant={status.level === 'soft-warn' ? 'warning' : 'destructive'}
          title={HEADINGS[status.level]}
        >
          <p>{status.message}</p>
          <p>
            Window age: {formatHoursOpen(status.hoursOpen)}
            {status.missedDays.length > 0 && ` · Missed: ${status.missedDays.join(', ')}`}
          </p>
        </Alert>
      )}
      {isLong && (
        <Alert
          variant="warning"
          title={`Cash-up window spans ${daysOf(shift)} trading days (${day(shift.openedAt)} → ${day(backendNow())})`}
        >
          The expected totals include every sale taken since then — not just today. Enter the combined totals
          of the card machine for the whole shift.
        </Alert>
      )}
      {shellVersion && compareVersions(shellVersion, APP_VERSION) < 0 && (
        <Alert
          variant="warning"
          title={`Desktop binary out of date (running v${shellVersion}, app reports v${APP_VERSION})`}
        >
          The count is right all the same. Printing is mended with the next update of the Windows terminal.
        </Alert>
      )}
    </>
  )
}

/**
 * Without a drawer the window ends at "now", and with one at the time it was counted up, which is
 * how far the expected amounts reach. The last line needs at least one transaction and names
 * queued ones only if there are some: 12 and 3 read "12 synced + 3 queued offline (all included)".
 */
export function CountHints({ shift, drawer }: { shift: Shift; drawer?: Drawer }) {
  const shellVersion = useShellVersion()
  return (
    <div className="grid gap-2 pt-2">
      <DidYouKnowTip storageId="pos-cashup-vs-day-end">
        This cash-up closes <strong>this terminal's shift</strong> and prints its Z-read — it does{' '}
        <strong>not</strong> close the whole branch. The branch day-end runs from the back office once every
        terminal has either closed its shift or been marked offline by a manager.
      </DidYouKnowTip>
      <p className="text-muted-foreground text-xs">
        Window: {dateTime(shift.openedAt)} → {drawer ? clockTime(drawer.countedAt) : 'now'} · app v
        {APP_VERSION}
        {shellVersion && ` · bin v${shellVersion}`}
      </p>
      {drawer && drawer.txCount > 0 && (
        <p className="text-muted-foreground text-xs">
          Sourced from local cash-book — {drawer.syncedCount} synced
          {drawer.queuedCount > 0 && ` + ${drawer.queuedCount} queued offline (all included)`}
        </p>
      )}
    </div>
  )
}
