/*
 * Lays out the bodies of the diagnostics tabs: logs as scrollable text, the journal and the
 * folders as rows of label and value. The components keep no state and read no records themselves;
 * they render what the page passes in and show a placeholder where a record is missing. One card
 * layout wraps them all, with an optional slot for a button in its header.
 */
import { FolderOpen } from 'lucide-react'
import type { ReactNode } from 'react'
import type { DesktopDiagnostics, JournalInfo } from '@/core/shell/bridge'
import { openDesktopImageCache, openDesktopSyncLog, openDesktopUpdateLogs } from '@/core/shell/desktopBridge'
import { InfoRow } from '@/core/shell/InfoRow'
import { isDesktop } from '@/core/shell/platform'
import { type PrintLogEntry, printDebugLog } from '@/printing/printDebugLog'
import { Button } from '@/ui/Button'
import { Card, CardAction, CardContent, CardDescription, CardHeader, CardTitle } from '@/ui/page/Card'
import { LogBox } from './LogBox'
import { printLogLine } from './terminalReport'

interface TabProps {
  title: string
  description?: string
  action?: ReactNode
  children: ReactNode
}

/**
 * Description and action are left out together with their wrappers when not given, so the header
 * keeps no empty elements.
 */
function Tab({ title, description, action, children }: TabProps) {
  return (
    <Card>
      <CardHeader>
        <CardTitle>{title}</CardTitle>
        {description && <CardDescription>{description}</CardDescription>}
        {action && <CardAction>{action}</CardAction>}
      </CardHeader>
      <CardContent>{children}</CardContent>
    </Card>
  )
}

/** Only the shell can open a folder. */
function FolderButton({ onOpen, children = 'Open folder' }: { onOpen: () => void; children?: string }) {
  // Outside the desktop shell the button stays visible but disabled.
  return (
    <Button variant="outline" size="sm" disabled={!isDesktop()} onClick={onOpen}>
      <FolderOpen />
      {children}
    </Button>
  )
}

/**
 * An empty text is no error: LogBox then shows the sentence from `empty` in place of the log.
 */
export const UpdateLogTab = ({ text }: { text: string }) => (
  <Tab title="Auto-updater log" action={<FolderButton onOpen={openDesktopUpdateLogs} />}>
    <LogBox text={text} empty="No update log entries yet." />
  </Tab>
)

export const SyncLogTab = ({ text }: { text: string }) => (
  <Tab
    title="Offline sync / cache log"
    description="Catalog warm-ups, queue flushes, ghost-reconcile passes."
    action={<FolderButton onOpen={openDesktopSyncLog} />}
  >
    <LogBox text={text} empty="No sync log entries yet." />
  </Tab>
)

/**
 * Clear acts on the shared print log and not on the `entries` prop, so the list empties only when
 * the parent passes the new entries down.
 */
export function PrintLogTab({ entries }: { entries: readonly PrintLogEntry[] }) {
  // Only undefined data is left off; null, 0 or an empty string is still written after two spaces.
  // JSON.stringify escapes line breaks inside strings, so the data of an entry stays on one line.
  const lines = entries.map((entry) =>
    entry.data === undefined ? printLogLine(entry) : `${printLogLine(entry)}  ${JSON.stringify(entry.data)}`,
  )
  return (
    <Tab
      title="Printer attempts"
      action={
        <Button variant="outline" size="sm" disabled={entries.length === 0} onClick={printDebugLog.clear}>
          Clear
        </Button>
      }
    >
      <LogBox text={lines.join('\n')} empty="No printer attempts recorded yet." />
    </Tab>
  )
}

/**
 * A null journal replaces the whole list with one sentence. Within the list only the Electron
 * package has a dash to fall back on.
 */
export const JournalTab = ({ journal }: { journal: JournalInfo | null }) => (
  <Tab
    title="Offline sale write-ahead journal"
    description="Every offline sale is appended to an on-disk NDJSON file before the success toast — survives power cuts."
  >
    {journal ? (
      <dl>
        <InfoRow label="Journal dir:" value={journal.dir} />
        <InfoRow label="User data:" value={journal.userData} />
        <InfoRow label="Shell version:" value={journal.appVersion} />
        <InfoRow label="Electron package:" value={journal.electronAppVersion ?? '—'} />
        <InfoRow label="Platform:" value={journal.platform} />
      </dl>
    ) : (
      <p className="text-muted-foreground">Journal only available on the Windows terminal.</p>
    )}
  </Tab>
)

export function FoldersTab({ diagnostics }: { diagnostics: DesktopDiagnostics | null }) {
  // The empty object lets null diagnostics take the same path: `update` and every known field are
  // then undefined, and all nine rows show a dash.
  const { update, ...known } = diagnostics ?? {}
  // Each label is both the row's text and its React key, so it must be unique. The rows appear in
  // the order written here. `update` may be absent even when the rest is known, hence the optional
  // access.
  const folders = {
    'Install dir:': known.installDir,
    'Exec path:': known.execPath,
    'User data:': known.userData,
    'Journal dir:': known.journalDir,
    'Downloads dir:': known.downloadsDir,
    'Image cache:': known.imageCacheDir,
    'Update folder:': update?.updatesDir,
    'Update log:': update?.logFile,
    'Manifest URL:': update?.manifestUrl,
  }
  return (
    <Tab title="Folders">
      <dl>
        {Object.entries(folders).map(([label, folder]) => (
          <InfoRow key={label} label={label} value={folder ?? '—'} />
        ))}
      </dl>
      <div className="mt-4 flex flex-wrap gap-2">
        <FolderButton onOpen={openDesktopUpdateLogs}>Open update logs</FolderButton>
        <FolderButton onOpen={openDesktopSyncLog}>Open sync log</FolderButton>
        <FolderButton onOpen={openDesktopImageCache}>Open image cache</FolderButton>
      </div>
    </Tab>
  )
}
