/*
 * Asks for consent before a downloaded update is installed. The parent owns both the open flag and
 * the starting flag, and the answer goes back through the callbacks; nothing is installed from
 * here directly.
 */
import type { DesktopUpdateState } from '@/core/shell/bridge'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'

interface InstallDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  update: DesktopUpdateState
  /**
   * While true, both footer buttons are disabled and the action reads "Starting installer…", so a
   * second click cannot ask for the installation again.
   */
  starting: boolean
  onInstall: () => void
}

export function InstallDialog({ open, onOpenChange, update, starting, onInstall }: InstallDialogProps) {
  // The description is rendered through `asChild` as a div, because a p element may not contain
  // the two paragraphs inside it. Release notes are shown as plain text with their line breaks
  // kept, and their box is left out when there are none.
  return (
    <AlertDialog open={open} onOpenChange={onOpenChange}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>Tillora update v{update.version} is ready to install</AlertDialogTitle>
          <AlertDialogDescription asChild>
            <div className="grid gap-3">
              <p className="text-foreground">
                The update has been downloaded and verified. Installing now will close Tillora, replace the
                program files, and relaunch the terminal automatically. This typically takes 30–60 seconds.
              </p>
              <p>
                You will be asked to approve a Windows administrator prompt. Make sure no sale is in progress
                before continuing.
              </p>
            </div>
          </AlertDialogDescription>
        </AlertDialogHeader>
        {update.releaseNotes && (
          <p className="max-h-48 overflow-y-auto whitespace-pre-wrap rounded-md border bg-muted/50 p-3 text-sm">
            {update.releaseNotes}
          </p>
        )}
        <AlertDialogFooter>
          <AlertDialogCancel disabled={starting}>Install later</AlertDialogCancel>
          <AlertDialogAction disabled={starting} onClick={onInstall}>
            {starting ? 'Starting installer…' : 'Install now'}
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
