/*
 * Shows the terminal's activity log in a dialog, where it can be filtered, copied, emptied and
 * sent to branch support with a note. The outer component is the frame and keeps the open state;
 * the inner one subscribes to the log store, so entries written while the dialog is open, its own
 * upload results among them, appear by themselves. The chosen filter affects the shown lines
 * alone: neither copying nor uploading is given it. Emptying the log waits for the caller's
 * permission.
 */
import { Copy, Trash2, Upload } from 'lucide-react'
import { useState, useSyncExternalStore } from 'react'
import {
  clearTerminalActivityLog,
  formatTerminalActivityLog,
  logTerminalActivity,
  readTerminalActivityLog,
  subscribeTerminalActivityLog,
} from '@/core/activityLog/activityLog'
import { ActivityCategory, LogFilters, LogLines, matching } from '@/core/activityLog/LogLines'
import { copyLog } from '@/core/activityLog/logActions'
import { capitalised } from '@/shared/capitals'
import { counted } from '@/shared/counted'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Textarea } from '@/ui/fields/Textarea'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { uploadActivityLog } from './uploadActivityLog'

/**
 * The literal names kept by `as const` make up the Filter type, so a name added here becomes a
 * valid choice without a second edit.
 */
export const ACTIVITY_LOG_FILTERS = [
  'all',
  'connectivity',
  'sale',
  'sync',
  'print',
  'auth',
  'ui',
  'system',
  'error',
] as const

type Filter = (typeof ACTIVITY_LOG_FILTERS)[number]

/**
 * Shown for the 'sync' filter both among the choices and in the text for an empty result, so that
 * the two agree.
 */
const SYNC = 'Log Sync'

interface ActivityLogDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /**
   * Not part of what is uploaded. It only has to be present, together with the branch, before
   * uploading is allowed.
   */
  tenantId?: string | null
  branchId?: string | null
  /** Who stands at the till. */
  staffId?: string | null
  /** Asked before the log is emptied. Failed prints offer it over the locked screen too. */
  mayClear: () => Promise<boolean>
}

/** What this terminal did and met lately, for whoever stands before it, and for support. */
export default function ActivityLogDialog({ open, onOpenChange, ...place }: ActivityLogDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="h-[92dvh] sm:max-w-5xl">
        <DialogHeader>
          <DialogTitle>Terminal Activity Log</DialogTitle>
          <DialogDescription>
            Live trace of sales, connectivity flips, syncs, print attempts and errors on this terminal. Sync
            to branch support so technicians can review what happened while offline.
          </DialogDescription>
        </DialogHeader>
        <ActivityLog {...place} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

type ActivityLogProps = Pick<ActivityLogDialogProps, 'tenantId' | 'branchId' | 'staffId' | 'mayClear'> & {
  onClose: () => void
}

function ActivityLog({ tenantId, branchId, staffId = null, mayClear, onClose }: ActivityLogProps) {
  // React compares snapshots by identity, so the read function must return the same array until
  // the log changes; a fresh copy on each call would make this render without end.
  const entries = useSyncExternalStore(subscribeTerminalActivityLog, readTerminalActivityLog)
  const [filter, setFilter] = useState<Filter>('all')
  const [note, setNote] = useState('')
  const [isUploading, setUploading] = useState(false)
  // Null, undefined and empty ids all count as not bound, which disables the upload button.
  const isBound = Boolean(tenantId && branchId)

  async function upload() {
    // The flag implies a branch, but the compiler can't tell that from a boolean. Testing the id
    // itself narrows it to a string for the call below.
    if (!branchId || !isBound) return
    // Stops before anything is sent or logged, and the typed note stays for the next try.
    if (!navigator.onLine) {
      notify.error('Offline — connect to the internet and try again')
      return
    }
    // Also locks the note field. Text typed during the upload would miss the report and then be
    // wiped by the reset after success.
    setUploading(true)
    try {
      const sent = await uploadActivityLog({ branchId, staffId, note })
      // Written after the upload has resolved, so the report just sent doesn't contain this entry.
      logTerminalActivity('sync', 'Activity log synced to branch portal', sent, 'success')
      notify.success(`Synced ${counted(sent.entries, 'event')} to branch support`)
      // Emptied on success alone, so after a failure the same note can be sent again.
      setNote('')
    } catch (error) {
      console.error('Sync failed', error)
      // The log entry needs plain text, whereas the notification is handed the error itself.
      const reason = failureText(error, 'Failed to sync activity log')
      logTerminalActivity('sync', 'Activity log sync failed', { error: reason }, 'error')
      notify.error(error)
    } finally {
      setUploading(false)
    }
  }

  return (
    <>
      <div className="flex flex-wrap items-center justify-between gap-2 px-4 pb-2 sm:px-6">
        <LogFilters
          filters={ACTIVITY_LOG_FILTERS}
          chosen={filter}
          onChoose={setFilter}
          nameOf={(name) => (name === 'sync' ? SYNC : capitalised(name))}
        />
        <div className="flex gap-2">
          <Button
            variant="outline"
            size="sm"
            disabled={entries.length === 0}
            onClick={() => copyLog(formatTerminalActivityLog(), 'Activity log copied to clipboard')}
          >
            <Copy aria-hidden />
            Copy
          </Button>
          <Button
            variant="outline"
            size="sm"
            disabled={entries.length === 0}
            onClick={async () => {
              // A refusal ends here without a message. Entries that arrive while the answer is
              // awaited are removed too, because the log is emptied only afterwards.
              if (!(await mayClear())) return
              clearTerminalActivityLog()
              notify.success('Activity log cleared')
            }}
          >
            <Trash2 aria-hidden />
            Clear
          </Button>
        </div>
      </div>
      <DialogBody className="flex flex-col gap-3">
        <LogLines
          // Begins at the newest entry.
          key={filter}
          className="min-h-40 flex-1"
          lines={matching(entries, filter)}
          about={({ category }) => <ActivityCategory category={category} />}
          empty={
            entries.length === 0
              ? 'No events captured yet. Sales, connectivity changes and print attempts will appear here.'
              : `No "${filter === 'sync' ? SYNC : filter}" events. Try the "All" filter — other categories may have activity.`
          }
        />
        <Textarea
          aria-label="Note for the technician"
          placeholder="Optional note for the technician (what went wrong, what you tried)…"
          rows={2}
          maxLength={2000}
          className="min-h-16 shrink-0"
          disabled={isUploading}
          value={note}
          onValueChange={setNote}
        />
        <p className="text-muted-foreground text-xs">
          Stored locally on this terminal and (when synced) viewable from the branch portal under Setup & Help
          → Terminal Activity Reports. Requires internet for sync.
        </p>
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          Close
        </Button>
        <Button
          disabled={!isBound || entries.length === 0 || isUploading}
          title={isBound ? 'Send this log to branch support' : 'Terminal session not loaded'}
          onClick={upload}
        >
          <Upload aria-hidden />
          {isUploading ? 'Syncing…' : 'Sync to Branch Support'}
        </Button>
      </DialogFooter>
    </>
  )
}
