/*
 * Shows how far a desktop update has come, from what the shell reports. A hook subscribes to the
 * shell bridge and keeps the latest report as state; the page turns its phase into a title and an
 * icon, and its numbers into one percentage for the bar. The buttons call the shell and change no
 * state here.
 */
import { useEffect, useState } from 'react'
import { type DesktopUpdateState, getShellBridge } from '@/core/shell/bridge'
import { exitDesktopApp, minimizeDesktopWindow, openDesktopUpdateLogs } from '@/core/shell/desktopBridge'
import { updatePhase } from '@/core/shell/updatePhases'
import { Button } from '@/ui/Button'
import { Progress } from '@/ui/figures/Progress'
import { percentOf } from './desktopUpdate'
import { UpdateFrame } from './UpdateFrame'

/** The whole of the updater's own small window. */
export default function DesktopUpdatePage() {
  // Until a report arrives every field is undefined, so the page starts at "Step 0/9" with the
  // text "Preparing update…".
  const { phase, progress, stepIndex = 0, totalSteps = 9, statusText, version, error } = useShellReport()
  const { label, Icon, spins } = updatePhase(phase)
  const isDownloading = phase === 'downloading'
  // Outside a download the bar follows the steps: 3 of 9 passes about 33.3 to percentOf. A total
  // of 0 yields 0 before the division is reached.
  const percent = percentOf(isDownloading ? progress : totalSteps && (stepIndex / totalSteps) * 100)
  return (
    <main className="h-dvh overflow-y-auto">
      <UpdateFrame
        icon={<Icon aria-hidden className={spins ? 'animate-spin motion-reduce:animate-none' : undefined} />}
        title={label}
        version={version}
        error={error}
        afterError="You can close this window. Tillora will reopen automatically."
        buttons={
          <>
            <Button variant="outline" onClick={minimizeDesktopWindow}>
              Minimize
            </Button>
            <Button variant="outline" onClick={openDesktopUpdateLogs}>
              Open logs
            </Button>
            <Button variant="outline" onClick={exitDesktopApp}>
              Exit Tillora
            </Button>
          </>
        }
      >
        <p role="status" className="flex justify-between gap-4">
          <span className="min-w-0 break-words">{statusText || 'Preparing update…'}</span>
          <span className="shrink-0 tabular-nums">
            {isDownloading ? `${percent}%` : `Step ${stepIndex}/${totalSteps}`}
          </span>
        </p>
        <Progress label={label} value={percent} />
      </UpdateFrame>
    </main>
  )
}

/** Each report of the shell is whole here, and replaces the one before. */
function useShellReport(): Partial<DesktopUpdateState> {
  const [report, setReport] = useState<Partial<DesktopUpdateState>>({})
  useEffect(() => {
    const shell = getShellBridge()
    // The window ends with the update, and its listeners with it.
    shell?.onUpdateState?.(setReport)
    shell?.onUpdateProgress?.(setReport)
    shell?.onUpdateAvailable?.(setReport)
    // Asked once as well, so the page need not wait for the next event. An empty answer or a
    // failure leaves the report as it is.
    shell
      ?.getUpdateState?.()
      .then((answer) => answer && setReport(answer))
      .catch(() => {})
  }, [])
  return report
}
