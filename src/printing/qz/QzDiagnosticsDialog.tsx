/*
 * Shows a run of the QZ Tray diagnostics in a dialog: a waiting text first, then both probes with
 * a verdict and a suggested fix. A single state holds the result and drives everything, as null
 * both shows the waiting text and starts a run. From the result the footer decides whether to
 * offer a link to the fix. Scanning again is left to the parent, which also owns whether the
 * dialog is open.
 */
import { CircleCheck, CircleX, LoaderCircle } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { type QzDiagnostics, type QzProbe, runQzDiagnostics } from './qzDiagnostics'

interface QzDiagnosticsDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** Looks for printers again, once the dialog has closed. */
  onScanAgain: () => void
}

/** Says why this device can't reach its QZ Tray, as soon as it opens. */
export default function QzDiagnosticsDialog({ open, onOpenChange, onScanAgain }: QzDiagnosticsDialogProps) {
  // Asks the parent to close before it scans, so the order of the two calls matters.
  function scanAgain() {
    onOpenChange(false)
    onScanAgain()
  }
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="sm:max-w-2xl">
        <DialogHeader>
          <DialogTitle>QZ Tray Connection Diagnostics</DialogTitle>
          <DialogDescription>
            Probing the two endpoints QZ Tray listens on. Page protocol: {location.protocol}
          </DialogDescription>
        </DialogHeader>
        <Diagnostics onScanAgain={scanAgain} />
      </DialogContent>
    </Dialog>
  )
}

/**
 * Holds the result and starts the runs, while the components below only draw what they are given.
 */
function Diagnostics({ onScanAgain }: { onScanAgain: () => void }) {
  const [result, setResult] = useState<QzDiagnostics | null>(null)
  // Null begins a run.
  useEffect(() => {
    // Runs on mount and whenever the result is set back to null; a finished result triggers the
    // effect once more, but does nothing. There is no catch, so runQzDiagnostics has to resolve:
    // otherwise the result stays null, and with it the waiting text and the disabled button.
    if (!result) void runQzDiagnostics().then(setResult)
  }, [result])
  // Running again is disabled while a run is under way, so that two can't overlap. If there is a
  // fixUrl, its link becomes the main button and scanning steps back to an outline.
  return (
    <>
      <DialogBody className="grid min-h-72 content-start gap-4 text-control" aria-live="polite">
        {result ? <Findings result={result} /> : <Running />}
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" disabled={!result} onClick={() => setResult(null)}>
          Re-run diagnostics
        </Button>
        <Button variant={result?.fixUrl ? 'outline' : 'default'} onClick={onScanAgain}>
          Try Scan Again
        </Button>
        {result?.fixUrl && (
          <Button asChild>
            <a href={result.fixUrl} target="_blank" rel="noreferrer">
              Open {result.fixUrl}
            </a>
          </Button>
        )}
      </DialogFooter>
    </>
  )
}

/**
 * The 4s repeats QZ_PROBE_TIMEOUT_MS by hand, so change them together. The wait can be longer
 * while the browser's question is open, for the probes start only after it.
 */
function Running() {
  return (
    <div className="flex gap-3">
      <LoaderCircle aria-hidden className="mt-0.5 size-4 shrink-0 animate-spin" />
      <div className="grid gap-1">
        <p>Running probes (up to 4s each)…</p>
        <p className="text-muted-foreground">
          If the browser asks whether this site may access other apps on this device, click "Allow".
        </p>
      </div>
    </div>
  )
}

/**
 * The endpoint can serve as the key because the two probes differ in scheme and port.
 */
function Findings({ result: { probes, verdict, suggestedFix } }: { result: QzDiagnostics }) {
  return (
    <>
      <ul className="divide-y divide-hairline">
        {probes.map((probe) => (
          <Probe key={probe.endpoint} probe={probe} />
        ))}
      </ul>
      <section className="grid gap-1">
        <h3 className="font-semibold">Verdict</h3>
        <p>{verdict}</p>
      </section>
      <section className="grid gap-1">
        <h3 className="font-semibold">Suggested fix</h3>
        <p>{suggestedFix}</p>
      </section>
    </>
  )
}

/**
 * Only "open" counts as success; every other status gets the red cross. The status key itself is
 * shown, so "blocked_mixed_content" reads "blocked mixed content".
 */
function Probe({ probe: { endpoint, status, detail, durationMs } }: { probe: QzProbe }) {
  return (
    <li className="flex gap-3 py-3 first:pt-0">
      {status === 'open' ? (
        <CircleCheck aria-hidden className="mt-0.5 size-4 shrink-0 text-success" />
      ) : (
        <CircleX aria-hidden className="mt-0.5 size-4 shrink-0 text-destructive" />
      )}
      <div className="grid min-w-0 gap-1">
        <p className="flex flex-wrap gap-x-3">
          <span className="font-medium">{endpoint}</span>
          <span className={status === 'open' ? 'text-muted-foreground' : 'text-destructive'}>
            {status.replaceAll('_', ' ')}
          </span>
        </p>
        <p className="text-muted-foreground">
          {detail} ({durationMs}ms)
        </p>
      </div>
    </li>
  )
}
