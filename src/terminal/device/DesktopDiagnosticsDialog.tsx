/*
 * Shows the state of the desktop shell, its updates and the backend connections in a dialog, and
 * lets the user copy it all as text. One hook supplies the report, and the tiles, the facts and
 * the copied text are all made from it, so they describe the same reading. The parts below only
 * display what they are given; refreshing goes back through the hook. Missing diagnostics are
 * expected, and each part has its own words for them.
 */
import { Copy, FolderOpen, LoaderCircle, RefreshCw, SquareTerminal } from 'lucide-react'
import type { ReactNode } from 'react'
import { openDesktopDevTools, openDesktopUpdateLogs } from '@/core/shell/desktopBridge'
import { InfoRow } from '@/core/shell/InfoRow'
import { isDesktop } from '@/core/shell/platform'
import { copyText } from '@/shared/files'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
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
import type { ProbeState } from './backendProbes'
import { type DesktopReport, desktopReport, shellVersionText } from './desktopReport'
import { LogBox } from './LogBox'
import { RefundFlow } from './RefundFlow'
import { useDesktopDiagnostics } from './useDesktopDiagnostics'

/**
 * The caller owns the open state; the Close button and the dialog itself both ask for a change
 * through onOpenChange.
 */
interface DesktopDiagnosticsProps {
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** Whether the shell and the backend are well, for whoever stands before a terminal that can't sign in. */
export default function DesktopDiagnosticsDialog({ open, onOpenChange }: DesktopDiagnosticsProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="sm:max-w-3xl">
        <DialogHeader>
          <DialogTitle>Desktop Diagnostics</DialogTitle>
          <DialogDescription>
            Version, update log, online state and backend connectivity for this terminal.
          </DialogDescription>
        </DialogHeader>
        <Diagnostics onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

/**
 * Kept apart from the dialog so that the hook belongs to the content and starts with it, not with
 * the surrounding component.
 */
function Diagnostics({ onClose }: { onClose: () => void }) {
  const { report, busy, refresh } = useDesktopDiagnostics()

  // When the clipboard refuses, the report goes to the console, from where it can still be taken
  // by hand.
  async function copy() {
    const text = desktopReport(report)
    if (await copyText(text)) return notify.success('Diagnostics copied')
    notify.error('Clipboard unavailable')
    console.log(text)
  }

  return (
    <>
      <DialogBody className="grid content-start gap-3">
        <StatusTiles report={report} />
        <RefundFlow shellVersion={shellVersionText(report.diagnostics)} />
        <ShellFacts report={report} />
      </DialogBody>
      <DialogFooter className="max-sm:grid max-sm:grid-cols-2">
        <Button size="sm" variant="outline" disabled={busy} onClick={refresh}>
          <RefreshCw className={cn(busy && 'animate-spin')} />
          Refresh
        </Button>
        <Button size="sm" variant="outline" onClick={copy}>
          <Copy />
          Copy report
        </Button>
        <Button size="sm" variant="outline" disabled={!isDesktop()} onClick={openDesktopUpdateLogs}>
          <FolderOpen />
          Open logs folder
        </Button>
        <Button size="sm" variant="outline" disabled={!isDesktop()} onClick={openDesktopDevTools}>
          <SquareTerminal />
          Open DevTools
        </Button>
        <Button size="sm" className="max-sm:col-span-2 sm:ml-auto" onClick={onClose}>
          Close
        </Button>
      </DialogFooter>
    </>
  )
}

/**
 * An empty update version reads "None pending" just like a missing one, because || replaces both.
 */
function StatusTiles({ report: { diagnostics, probes } }: { report: DesktopReport }) {
  // Without diagnostics this stays empty and the chip says "Not checked". With them, anything but
  // a literal true for online counts as failed. The 0 only completes the shape of a probe result,
  // and the chip does not show it.
  const network = diagnostics && { ok: diagnostics.online === true, ms: 0 }
  return (
    <dl className="grid grid-cols-2 gap-2 sm:grid-cols-3">
      <Tile label="Shell version">{shellVersionText(diagnostics)}</Tile>
      <Tile label="Desktop network">
        <ProbeStatusChip result={network} />
      </Tile>
      <Tile label="Latest update">{diagnostics?.update?.updateState?.version || 'None pending'}</Tile>
      <Tile label="Internet">
        <ProbeStatusChip result={probes.internet} />
      </Tile>
      <Tile label="Backend auth">
        <ProbeStatusChip result={probes.backendAuth} />
      </Tile>
      <Tile label="Database API">
        <ProbeStatusChip result={probes.backendData} />
      </Tile>
    </dl>
  )
}

/**
 * A term with its description, so it has to stand inside a dl.
 */
function Tile({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="grid gap-1 rounded-md border px-3 py-2">
      <dt className="text-muted-foreground text-xs">{label}</dt>
      <dd className="flex min-h-6 items-center font-medium">{children}</dd>
    </div>
  )
}

/**
 * Four outcomes: running, never run, connected and failed. The text "pending" has to be ruled out
 * first, since it is neither empty nor an object with an ok field.
 */
function ProbeStatusChip({ result }: { result: ProbeState }) {
  if (result === 'pending') {
    return (
      <Badge variant="secondary">
        <LoaderCircle className="animate-spin" />
        Checking
      </Badge>
    )
  }
  // An absent result is kept apart from a failed one, so that a probe that did not run raises no
  // false alarm.
  if (!result) return <Badge variant="outline">Not checked</Badge>
  return result.ok ? <Badge variant="success">Connected</Badge> : <Badge variant="warning">Failed</Badge>
}

/**
 * Paths and versions fall back to a dash when unknown. The two yes-or-no rows have no such third
 * state: without diagnostics they read "Not detected" and "No".
 */
function ShellFacts({ report: { diagnostics, updateLog } }: { report: DesktopReport }) {
  return (
    <>
      <dl>
        <InfoRow label="Install folder:" value={diagnostics?.installDir ?? '—'} />
        <InfoRow label="Log folder:" value={diagnostics?.update?.updatesDir ?? '—'} />
        <InfoRow label="QZ Tray:" value={diagnostics?.qzTrayInstalled ? 'Installed' : 'Not detected'} />
        <InfoRow label="Downloaded:" value={diagnostics?.update?.updateState?.downloaded ? 'Yes' : 'No'} />
        <InfoRow label="Electron package:" value={diagnostics?.electronAppVersion ?? '—'} />
      </dl>
      <h3 className="font-medium">Update log</h3>
      <LogBox text={updateLog} empty="No update log entries yet." className="max-h-60" />
    </>
  )
}
