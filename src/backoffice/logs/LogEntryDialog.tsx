import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/Dialog'
import { type Fact, Facts } from '@/ui/Facts'

interface LogEntryDialogProps {
  /** Null while none is open. */
  entry: { title: string; facts: readonly Fact[] } | null
  onClose: () => void
}

/** One line of a log with all that it says: lists cut long texts off, and phones have no room for most columns. */
export function LogEntryDialog({ entry, onClose }: LogEntryDialogProps) {
  return (
    <Dialog open={entry !== null} onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{entry?.title}</DialogTitle>
        </DialogHeader>
        <DialogBody>
          <Facts facts={entry?.facts ?? []} className="select-text [&_dd]:wrap-anywhere" />
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}
