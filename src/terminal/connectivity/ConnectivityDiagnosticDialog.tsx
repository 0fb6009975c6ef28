/*
 * Shows a dialog that probes the endpoints of the POS on request and tells which of them answer.
 * The outer component hands opening and closing to its owner, while the inner one holds the
 * results and whether a run is going on. During a run the diagnostic reports a new set of results
 * at each step, and each endpoint's row draws its own part of it. The verdict below the list waits
 * until the run has ended.
 */
import { Circle, CircleCheck, CircleX, LoaderCircle } from 'lucide-react'
import { useState } from 'react'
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
import type { ProbeState } from '../device/backendProbes'
import {
  CONNECTIVITY_ENDPOINTS,
  type ConnectivityResults,
  outcomeText,
  runConnectivityDiagnostic,
} from './connectivityDiagnostic'

/**
 * The owner keeps the open state: the dialog asks for a change through onOpenChange and stays as
 * it is until `open` follows.
 */
interface ConnectivityDiagnosticDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** Finds the layer of the network that this terminal can't reach, for whoever calls support about it. */
export default function ConnectivityDiagnosticDialog({
  open,
  onOpenChange,
}: ConnectivityDiagnosticDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Connectivity Diagnostic</DialogTitle>
          <DialogDescription>
            Tests each network endpoint the POS needs. Use this when the terminal shows offline but other apps
            (AnyDesk, browser) work fine.
          </DialogDescription>
        </DialogHeader>
        <Diagnostic onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

/**
 * The list is drawn from the fixed endpoints and not from the results, so every row is there
 * before the first run, with null as its result.
 */
function Diagnostic({ onClose }: { onClose: () => void }) {
  const [results, setResults] = useState<ConnectivityResults>({})
  const [isRunning, setRunning] = useState(false)
  async function run() {
    setRunning(true)
    // The runner calls setResults with a new object each time, first with an empty one, which
    // wipes the outcomes of the run before.
    await runConnectivityDiagnostic(setResults)
    setRunning(false)
  }
  // Both conditions matter: during a run the results are incomplete, and before the first one they
  // are empty, which summaryOf would take for success.
  const hasRun = !isRunning && Object.keys(results).length > 0
  return (
    <>
      <DialogBody className="grid content-start gap-3">
        <ul className="divide-y divide-hairline">
          {CONNECTIVITY_ENDPOINTS.map(({ name, description }) => (
            <EndpointRow key={name} name={name} description={description} result={results[name] ?? null} />
          ))}
        </ul>
        <p role="status" className="min-h-15 text-control">
          {hasRun && summaryOf(results)}
        </p>
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          Close
        </Button>
        <Button disabled={isRunning} onClick={run}>
          {isRunning && <LoaderCircle className="animate-spin" />}
          {isRunning ? 'Running…' : 'Run diagnostic'}
        </Button>
      </DialogFooter>
    </>
  )
}

/**
 * A single failure, or an endpoint still pending, gives the second text. `every` is true for an
 * empty object, so callers must make sure that there are results.
 */
const summaryOf = (results: ConnectivityResults) =>
  Object.values(results).every((result) => result !== 'pending' && result.ok)
    ? '✓ All endpoints reachable. If the POS still flips offline, check browser tab throttling (keep tab visible) or Chrome memory saver.'
    : '✗ One or more endpoints failed. The failing endpoint shows which network layer is blocked — share this with support.'

interface EndpointRowProps {
  name: string
  description: string
  /**
   * Null before its turn, 'pending' while it is asked, and then the outcome of the probe.
   */
  result: ProbeState
}

/** Its outcome has its place from the start, so that nothing moves while the others are asked. */
function EndpointRow({ name, description, result }: EndpointRowProps) {
  // Folds "not asked" and "being asked" into null, so that the text below has just an outcome or
  // nothing to deal with.
  const outcome = result === 'pending' ? null : result
  return (
    <li className="flex gap-3 py-2 text-control">
      <Mark result={result} />
      <div className="min-w-0 flex-1">
        <p className="font-medium">{name}</p>
        <p className="text-muted-foreground">{description}</p>
        <p className={cn('min-h-5 tabular-nums', outcome?.ok ? 'text-success' : 'text-destructive')}>
          {outcome && outcomeText(outcome)}
        </p>
      </div>
    </li>
  )
}

/**
 * The spinner carries a label because its row has no outcome text yet. The marks of finished
 * probes are hidden from screen readers, as the row says OK or FAIL in words.
 */
function Mark({ result }: { result: ProbeState }) {
  const className = 'mt-0.5 size-4 shrink-0'
  // Must come before the check of `ok`: 'pending' is a string without that field and would
  // otherwise end up as the failure mark.
  if (result === 'pending')
    return <LoaderCircle aria-label="Testing" className={cn(className, 'animate-spin')} />
  if (!result) return <Circle aria-hidden className={cn(className, 'text-muted-foreground')} />
  return result.ok ? (
    <CircleCheck aria-hidden className={cn(className, 'text-success')} />
  ) : (
    <CircleX aria-hidden className={cn(className, 'text-destructive')} />
  )
}
