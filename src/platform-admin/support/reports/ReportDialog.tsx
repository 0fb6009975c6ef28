import { useQuery } from '@tanstack/react-query'
import type { ActivityLevel, TerminalActivityEntry } from '@/core/activityLog/activityLog'
import { counted } from '@/shared/counted'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { type ActivityReport, readEntries, terminalOf } from './activityReports'

interface ReportDialogProps {
  report: ActivityReport
  onCopy: () => void
  onDownload: () => void
  onClose: () => void
}

/** What a till has noted, line by line. */
export function ReportDialog({ report, onCopy, onDownload, onClose }: ReportDialogProps) {
  const { data, error, refetch } = useQuery({
    queryKey: ['terminal_activity_reports', report.id, 'entries'],
    queryFn: () => readEntries(report),
  })
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent className="max-h-[90dvh] max-w-4xl">
        <DialogHeader>
          <DialogTitle>{terminalOf(report) ?? 'Activity Report'}</DialogTitle>
          <DialogDescription>
            Uploaded {dateTime(report.created_at)} by {report.uploaded_by_name ?? 'unknown'} •{' '}
            {counted(report.entry_count ?? 0, 'event')} • {counted(report.error_count ?? 0, 'error')}
            {report.note && <span className="block">“{report.note}”</span>}
          </DialogDescription>
        </DialogHeader>
        <DialogBody>
          {error && <LoadError what="The report" error={error} onRetry={refetch} />}
          {!data && !error && <Skeleton className="h-60" />}
          <ol className="font-mono text-xs leading-5">
            {data?.map((entry, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a report never changes, and two entries may be alike
              <Entry key={at} entry={entry} />
            ))}
          </ol>
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={onCopy}>
            Copy
          </Button>
          <Button variant="outline" onClick={onDownload}>
            Download
          </Button>
          <Button onClick={onClose}>Close</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

const COLOURS: Partial<Record<ActivityLevel, string>> = {
  error: 'text-destructive',
  warn: 'text-warning',
  success: 'text-success',
}

function Entry({ entry }: { entry: TerminalActivityEntry }) {
  const { ts, level, category, message, data } = entry
  return (
    <li className={cn('break-words', COLOURS[level])}>
      <span className="text-muted-foreground">{ts.slice(11, 19)}</span>{' '}
      <b className="capitalize">{category}</b> {message}
      {data !== undefined && data !== null && (
        <span className="break-all text-muted-foreground">
          {' '}
          :: {typeof data === 'string' ? data : JSON.stringify(data)}
        </span>
      )}
    </li>
  )
}
