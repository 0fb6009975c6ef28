/*
 * Shows two logs of this terminal, its general activity and its print attempts, in panels that can
 * be opened, copied and emptied. Each panel subscribes to its store, so new entries appear while
 * it is on screen. Before emptying a log it asks its caller's permission; copying and reading need
 * none.
 */
import { type ReactNode, useState, useSyncExternalStore } from 'react'
import {
  clearTerminalActivityLog,
  formatTerminalActivityLog,
  readTerminalActivityLog,
  subscribeTerminalActivityLog,
} from '@/core/activityLog/activityLog'
import { ActivityCategory, LogFilters, LogLines, matching } from '@/core/activityLog/LogLines'
import { copyLog } from '@/core/activityLog/logActions'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { Section } from '@/ui/page/Section'
import { printDebugLog } from '../printDebugLog'

/**
 * As a constant tuple it also supplies the type of the chosen filter, so a new entry here is at
 * once a permitted value.
 */
const FILTERS = ['all', 'connectivity', 'sale', 'sync', 'print', 'error'] as const

interface LogPanelProps {
  /**
   * Resolves to false to leave the log as it is; then nothing is cleared and no message appears.
   */
  mayChange: () => Promise<boolean>
}

/**
 * The filter affects only the lines on view. The count, Copy and Clear work on the whole log, even
 * when no line matches. The filter is also the key of the lines, so choosing another one mounts
 * them afresh.
 */
export function ActivityLogPanel({ mayChange }: LogPanelProps) {
  // React compares the results of the read function, so it must return the same array until the
  // log changes, or rendering would never settle.
  const entries = useSyncExternalStore(subscribeTerminalActivityLog, readTerminalActivityLog)
  const [filter, setFilter] = useState<(typeof FILTERS)[number]>('all')
  return (
    <Panel
      title="Terminal Activity Log"
      note={`Sales, connectivity flips, syncs and print attempts (${entries.length} events) — useful for reviewing what happened while offline.`}
      isEmpty={entries.length === 0}
      onCopy={() => copyLog(formatTerminalActivityLog(), 'Activity log copied to clipboard')}
      onClear={async () => {
        if (!(await mayChange())) return
        clearTerminalActivityLog()
        notify.success('Activity log cleared')
      }}
    >
      <LogFilters filters={FILTERS} chosen={filter} onChoose={setFilter} />
      <LogLines
        key={filter}
        className="max-h-72"
        lines={matching(entries, filter)}
        about={({ category }) => <ActivityCategory category={category} />}
        empty="No events captured yet."
      />
    </Panel>
  )
}

export function PrintLogPanel({ mayChange }: LogPanelProps) {
  // Both functions are passed without their object, so they must work without relying on "this".
  const entries = useSyncExternalStore(printDebugLog.subscribe, printDebugLog.list)
  return (
    <Panel
      title="Print Debug Log"
      note={`Step-by-step trace of the last print attempts (${entries.length} entries).`}
      isEmpty={entries.length === 0}
      onCopy={() => copyLog(printDebugLog.toText(), 'Print log copied to clipboard')}
      onClear={async () => {
        if (!(await mayChange())) return
        printDebugLog.clear()
        notify.success('Print log cleared')
      }}
    >
      <LogLines
        className="max-h-72"
        lines={entries}
        about={({ stage }) => <strong>{stage}</strong>}
        empty="No print events captured yet. Run a sale or test print to populate."
      />
    </Panel>
  )
}

interface PanelProps {
  title: string
  note: string
  /**
   * Disables Copy and Clear. Show stays usable, since an empty log explains itself in words.
   */
  isEmpty: boolean
  onCopy: () => void
  /**
   * The panel doesn't wait for it, though both callers pass an async function.
   */
  onClear: () => void
  children: ReactNode
}

/** Closed at first: a log is long, and few who set up a printer need it. */
function Panel({ title, note, isEmpty, onCopy, onClear, children }: PanelProps) {
  // The lines are mounted only while shown, which spares rendering a long log that nobody has
  // opened. A chosen filter outlasts hiding, because it is kept in the component around this one.
  const [isShown, setShown] = useState(false)
  return (
    <Section title={title} note={note}>
      <div className="flex gap-2">
        <Button variant="outline" size="sm" aria-expanded={isShown} onClick={() => setShown(!isShown)}>
          {isShown ? 'Hide' : 'Show'}
        </Button>
        <Button variant="outline" size="sm" disabled={isEmpty} onClick={onCopy}>
          Copy
        </Button>
        <Button variant="outline" size="sm" disabled={isEmpty} onClick={onClear}>
          Clear
        </Button>
      </div>
      {isShown && <div className="mt-3 grid gap-2">{children}</div>}
    </Section>
  )
}
