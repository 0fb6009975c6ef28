/*
 * Fills the window while the installer is being started, with the version, a status line and a
 * bar, or with the error if one is reported. It keeps no state: the parent decides when it is
 * shown.
 */
import type { DesktopUpdateState } from '@/core/shell/bridge'
import { openDesktopUpdateLogs } from '@/core/shell/desktopBridge'
import { Button } from '@/ui/Button'
import { Progress } from '@/ui/figures/Progress'
import { UpdateFrame } from './UpdateFrame'

interface InstallingScreenProps {
  update: DesktopUpdateState
  /**
   * Only takes the screen away; nothing here stops the installation.
   */
  onHide: () => void
}

/** Covers everything: a sale that is begun now would be cut off by the installer. */
export function InstallingScreen({ update, onHide }: InstallingScreenProps) {
  // The bar below gets null and no number, since no percentage is worked out for this step.
  const { error, version, statusText } = update
  return (
    <div
      role="alertdialog"
      aria-modal="true"
      aria-label="Tillora Desktop"
      className="fixed inset-0 z-100 overflow-y-auto bg-background"
    >
      <UpdateFrame
        title={error ? 'Update problem' : 'Installing update'}
        version={version}
        error={error}
        buttons={
          <>
            <Button variant="outline" onClick={onHide}>
              Hide screen
            </Button>
            <Button variant="outline" onClick={openDesktopUpdateLogs}>
              Open logs
            </Button>
          </>
        }
      >
        <p role="status">{statusText || 'Launching installer…'}</p>
        <Progress label="Installation" value={null} />
      </UpdateFrame>
    </div>
  )
}
