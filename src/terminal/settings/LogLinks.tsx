/*
 * Offers a way to the diagnostics, whose opening is left to the parent, and shortcuts to the log
 * folders through the desktop bridge. Outside the desktop app the shortcuts stay visible but
 * disabled.
 */
import { FolderOpen } from 'lucide-react'
import { openDesktopSyncLog, openDesktopUpdateLogs } from '@/core/shell/desktopBridge'
import { isDesktop } from '@/core/shell/platform'
import { Button } from '@/ui/Button'

export function LogLinks({ onOpenDiagnostics }: { onOpenDiagnostics: () => void }) {
  // One answer decides both the disabled buttons and the hint below them, so the two can't
  // contradict each other.
  const hasFolders = isDesktop()
  return (
    <div className="grid gap-2">
      <div className="flex flex-wrap gap-2">
        <Button variant="outline" onClick={onOpenDiagnostics}>
          Open Terminal Diagnostics
        </Button>
        <Button variant="outline" disabled={!hasFolders} onClick={() => void openDesktopUpdateLogs()}>
          <FolderOpen aria-hidden />
          Update log folder
        </Button>
        <Button variant="outline" disabled={!hasFolders} onClick={() => void openDesktopSyncLog()}>
          <FolderOpen aria-hidden />
          Sync log folder
        </Button>
      </div>
      {!hasFolders && (
        <p className="text-muted-foreground text-sm">
          Folder shortcuts are only active inside the Windows terminal app.
        </p>
      )}
    </div>
  )
}
