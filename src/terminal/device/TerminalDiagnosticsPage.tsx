/*
 * Brings together what the terminal has recorded and shows it as tiles and tabs. A query reads the
 * records when the page opens and again at an interval, while the print log comes live from its
 * own store. Both are passed down to the tabs and are joined into one text when the report is
 * copied.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, Copy, RefreshCw } from 'lucide-react'
import { type ReactNode, useSyncExternalStore } from 'react'
import { Link } from 'react-router'
import { isDesktop } from '@/core/shell/platform'
import { printDebugLog } from '@/printing/printDebugLog'
import { copyText } from '@/shared/files'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { Card } from '@/ui/page/Card'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useTillDensity } from '@/ui/touch/density'
import { LocalJournalPanel } from '../localJournal/LocalJournalPanel'
import { FoldersTab, JournalTab, PrintLogTab, SyncLogTab, UpdateLogTab } from './DiagnosticsTabs'
import { readTerminalRecords, shellVersionOf, type TerminalRecords, terminalReport } from './terminalReport'

/**
 * The records are read again every 30 seconds while the page is mounted; Refresh does so at once.
 */
const REFRESH_EVERY_MS = 30_000

/**
 * Stands in until the first reading arrives, so the tiles and tabs need no loading state: null
 * gives a dash or a sentence, an empty log its own placeholder.
 */
const NOTHING: TerminalRecords = {
  readAt: new Date(),
  diagnostics: null,
  updateLog: '',
  syncLog: '',
  journal: null,
}

/** Everything that a Windows terminal records about itself, for whoever has to find out what is wrong. */
export default function TerminalDiagnosticsPage() {
  useTillDensity()
  // The default applies only while `data` is undefined. When a later reading fails, the query
  // keeps the last good data, and the page goes on showing it.
  const {
    data: records = NOTHING,
    isFetching,
    refetch,
  } = useQuery({
    queryKey: ['terminal-diagnostics'],
    queryFn: readTerminalRecords,
    refetchInterval: REFRESH_EVERY_MS,
  })
  // A new print attempt shows at once, without waiting for the query. `list` has to return the
  // same array until the log changes, or React would keep rendering again.
  const printLog = useSyncExternalStore(printDebugLog.subscribe, printDebugLog.list)
  const { diagnostics, updateLog, syncLog, journal } = records
  // The shell's word wins, even when it is false: a reported `online: false` shows Offline
  // although the browser says true. The browser is asked only when the shell gives no value.
  const isOnline = diagnostics?.online ?? navigator.onLine

  // Copies the records and print log already on the page, without a new reading, so the report
  // matches what is on screen.
  async function copyReport() {
    if (await copyText(terminalReport(records, printLog))) notify.success('Diagnostics report copied')
    else notify.error('Clipboard unavailable')
  }

  // The tiles keep unknown apart from zero: without diagnostics "Pending sync" shows a dash, while
  // diagnostics that lack a count show 0.
  return (
    <main className="mx-auto grid max-w-5xl content-start gap-4 p-4 sm:p-6">
      <Button asChild variant="ghost" size="sm" className="-ml-3 justify-self-start">
        <Link to="/pos">
          <ArrowLeft />
          Back to POS
        </Link>
      </Button>
      <PageHeader
        title="Terminal Diagnostics"
        className="gap-y-2 max-sm:flex-wrap"
        actions={
          <>
            <Button variant="outline" disabled={isFetching} onClick={() => refetch()}>
              <RefreshCw className={cn(isFetching && 'animate-spin')} />
              Refresh
            </Button>
            <Button onClick={copyReport}>
              <Copy />
              Copy report
            </Button>
          </>
        }
      />
      {!isDesktop() && (
        <Alert>
          This page is for the Windows terminal app. Open it from the Tillora desktop installation to see live
          update / sync / print logs.
        </Alert>
      )}
      <dl className="grid grid-cols-2 gap-3 lg:grid-cols-4">
        <Tile label="Shell version">{shellVersionOf(diagnostics) ?? '—'}</Tile>
        <Tile label="Network">
          <Badge variant={isOnline ? 'success' : 'warning'}>{isOnline ? 'Online' : 'Offline'}</Badge>
        </Tile>
        <Tile label="QZ Tray">
          {diagnostics ? (
            <Badge variant="secondary">{diagnostics.qzTrayInstalled ? 'Installed' : 'Not detected'}</Badge>
          ) : (
            '—'
          )}
        </Tile>
        <Tile label="Pending sync">{diagnostics ? (diagnostics.pendingSyncCount ?? 0) : '—'}</Tile>
      </dl>
      <TabbedSections
        tabs={[
          { value: 'update', label: 'Update log', content: <UpdateLogTab text={updateLog} /> },
          { value: 'sync', label: 'Sync log', content: <SyncLogTab text={syncLog} /> },
          { value: 'print', label: 'Print log', content: <PrintLogTab entries={printLog} /> },
          { value: 'journal', label: 'Journal', content: <JournalTab journal={journal} /> },
          { value: 'reconcile', label: 'Reconcile', content: <LocalJournalPanel /> },
          { value: 'folders', label: 'Folders', content: <FoldersTab diagnostics={diagnostics} /> },
        ]}
      />
    </main>
  )
}

/**
 * Renders a dt and dd pair, so it belongs inside a dl. The minimum height gives plain text and
 * badges the same room.
 */
function Tile({ label, children }: { label: string; children: ReactNode }) {
  return (
    <Card className="grid gap-1 p-4">
      <dt className="text-muted-foreground text-sm">{label}</dt>
      <dd className="flex min-h-7 items-center font-semibold text-lg tabular-nums">{children}</dd>
    </Card>
  )
}
