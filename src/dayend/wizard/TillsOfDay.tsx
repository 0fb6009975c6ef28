/*
 * Groups the day's tills into those still open, those left out and those whose sales have not all
 * arrived, with an alert for each group that has members. When no till is open, a success alert
 * says the branch can go on. Marking a till offline puts it into local state, which opens
 * LeaveOutDialog for it. After the exclusion the parent is told through `onChanged`, and the
 * groups are worked out again from the state it passes down.
 */
import { useState } from 'react'
import { counted } from '@/shared/counted'
import { day } from '@/shared/officeText'
import { sastTimeString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import type { DayEndState } from '../closeDay'
import { LeaveOutDialog } from './LeaveOutDialog'
import { leaveOutReason } from './leaveOutReasons'

/**
 * Derived from the array in DayEndState, so a change to its tills shows up here as well.
 */
export type TillOfDay = DayEndState['tills'][number]

/** A till on which all is well reports every 25 minutes. */
const SILENT_AFTER_MS = 30 * 60 * 1000

interface TillsOfDayProps {
  branchId: string
  tenantId: string | null
  state: DayEndState
  /**
   * Awaited by the dialog after a till has been left out. If it returns a promise, the dialog
   * stays busy until that settles, and a rejection is shown there as an error.
   */
  onChanged: () => unknown
}

/**
 * Goes by `is_closed` alone, so a till that was left out and thereby closed no longer holds up the
 * day.
 */
export const openTills = ({ tills }: DayEndState) => tills.filter(({ is_closed }) => !is_closed)

/**
 * Both conditions must hold. A till that is not closed stays among the open ones whatever its
 * status, so none can be in both lists.
 */
export const leftOutTills = ({ tills }: DayEndState) =>
  tills.filter((till) => till.is_closed && till.closure_status === 'skipped_offline')

export const openTillsText = (number: number) =>
  number === 1
    ? '1 terminal on this branch has not closed their shift yet.'
    : `${number} terminals on this branch have not closed their shift yet.`

/** What a day end waits for at the tills, and how it can go on without one. */
export function TillsOfDay({ branchId, tenantId, state, onChanged }: TillsOfDayProps) {
  // One value says both whether the dialog is open and for which till, so it can't be open without
  // one.
  const [leavingOut, setLeavingOut] = useState<TillOfDay | null>(null)
  const open = openTills(state)
  const excluded = leftOutTills(state)
  // Independent of the other two groups: an open or left-out till with missing sales is listed
  // here as well. A number that is not known counts as none.
  const late = state.tills.filter(({ missing_sales }) => (missing_sales ?? 0) > 0)
  return (
    <>
      {open.length > 0 && (
        <Alert
          variant="warning"
          title={open.length === 1 ? '1 terminal still open' : `${open.length} terminals still open`}
        >
          <ul className="mt-1 divide-y divide-hairline">
            {open.map((till) => (
              <li key={till.terminal_id} className="flex items-center justify-between gap-3 py-1">
                <span className="min-w-0">
                  <span className="font-medium">{till.terminal_label ?? till.terminal_id}</span>{' '}
                  <span className="text-muted-foreground">{openSince(till)}</span>
                </span>
                <Button variant="outline" size="sm" onClick={() => setLeavingOut(till)}>
                  Mark offline
                </Button>
              </li>
            ))}
          </ul>
          <p>
            Each terminal must run its end-of-shift (Z-read) — or be marked offline by a manager — before the
            branch day-end can be closed.
          </p>
        </Alert>
      )}
      {late.length > 0 && (
        <Alert variant="warning" title="Sales are still on their way">
          {late.map(({ terminal_id, terminal_label, missing_sales }) => (
            <p key={terminal_id}>
              {terminal_label} has counted {missing_sales} {missing_sales === 1 ? 'sale' : 'sales'} that did
              not arrive yet. Give it a line and wait, or they need a manager's review tomorrow.
            </p>
          ))}
        </Alert>
      )}
      {excluded.length > 0 && (
        <Alert
          title={
            <span className="flex flex-wrap items-center gap-x-2">
              {counted(excluded.length, 'terminal')} excluded from this day-end
              <State tone="info">Late sales will land in Late-Arriving panel</State>
            </span>
          }
        >
          {excluded.map(({ terminal_id, terminal_label, excluded_reason }) => (
            <p key={terminal_id}>
              • {terminal_label ?? terminal_id} — {leaveOutReason(excluded_reason)}
            </p>
          ))}
          <p className="text-muted-foreground">
            Its drawer is counted when it is back, and banked with the next day-end.
          </p>
        </Alert>
      )}
      {open.length === 0 && (
        <Alert variant="success" title="All terminals closed — ready for branch day-end">
          {counted(state.tills.length - excluded.length, 'terminal')} reconciled for {day(state.tradingDate)}.
        </Alert>
      )}
      <LeaveOutDialog
        branchId={branchId}
        tenantId={tenantId}
        tradingDate={state.tradingDate}
        till={leavingOut}
        onClose={() => setLeavingOut(null)}
        onDone={onChanged}
      />
    </>
  )
}

/**
 * Builds the remark beside an open till from up to two parts. One last heard 40 minutes ago reads
 * "open since …, no line since …", and one heard 10 minutes ago has only the first part. If the
 * opening time is missing and the till was heard lately, the text is empty.
 */
function openSince({ open_since, last_heard_at }: TillOfDay): string {
  const moment = (instant: string) => `${day(instant)}, ${sastTimeString(instant)}`
  // A till that has never reported is silent too, and testing for that first keeps `Date.parse`
  // from getting null. The limit leaves five minutes beyond the usual 25, and exactly 30 is not
  // yet silent.
  const isSilent = !last_heard_at || Date.now() - Date.parse(last_heard_at) > SILENT_AFTER_MS
  // A part that does not apply is falsy and is filtered out before joining, so no stray comma is
  // left.
  return [
    open_since && `open since ${moment(open_since)}`,
    isSilent && (last_heard_at ? `no line since ${moment(last_heard_at)}` : 'never heard of'),
  ]
    .filter(Boolean)
    .join(', ')
}
