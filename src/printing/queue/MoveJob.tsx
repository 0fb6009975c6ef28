/*
 * Lets a person send one failed slip to another printer, in one of two ways. The upper row picks
 * from the saved printers of the branch and hands the promise of moveOne to run. The lower part
 * appears at a terminal session: it scans for local printers and passes the chosen name through
 * mayChange to moveToOwnPrinter. Both ways end in the run callback of the parent, which also
 * supplies isBusy, so this panel keeps no progress of its own for a move.
 */
import { useState } from 'react'
import { readTerminalSession } from '@/device/terminalSession'
import { counted } from '@/shared/counted'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Select } from '@/ui/fields/Select'
import { notify } from '@/ui/layers/toast'
import type { BranchPrinter } from '../branchPrinters'
import { type FoundPrinter, findPrinters } from '../setup/foundPrinters'
import { modeOfDevice } from '../setup/printerForm'
import type { ListedPrintJob } from './printJobs'
import { moveOne, moveToOwnPrinter } from './seeToFailures'

interface MoveJobProps {
  job: ListedPrintJob
  branchId: string
  printers: readonly BranchPrinter[]
  mayChange?: () => Promise<boolean>
  isBusy: boolean
  /**
   * Takes work that has already begun; its boolean tells the caller whether the move succeeded.
   */
  run: (work: Promise<boolean>) => void
}

/** Another printer for one slip: one of the branch's, or at a terminal one that its computer knows. */
export function MoveJob({ job, branchId, printers, mayChange, isBusy, run }: MoveJobProps) {
  // Null until something is picked, which keeps Go disabled and lets its handler pass a plain
  // string on.
  const [printerId, setPrinterId] = useState<string | null>(null)
  return (
    <div className="grid gap-3 rounded-md bg-muted p-3">
      <div className="flex flex-wrap items-center gap-2">
        <span className="text-control">Re-route to:</span>
        <Select
          aria-label="Re-route to"
          className="w-auto min-w-48 flex-1"
          placeholder="Select saved printer"
          options={printers.map(({ id, name, printer_type }) => ({
            value: id,
            label: `${name} (${printer_type})`,
          }))}
          value={printerId}
          onValueChange={setPrinterId}
        />
        <Button
          disabled={!printerId || isBusy}
          onClick={() => printerId && run(moveOne(branchId, job, printerId))}
        >
          Go
        </Button>
      </div>
      {/* On an office computer it would turn into a printer that no till reaches. */}
      {readTerminalSession() && (
        <OwnPrinters
          isBusy={isBusy}
          slips={job.job_type === 'kitchen_order' ? 'kitchen slips' : 'receipts'}
          onChoose={async (name) => {
            // Without mayChange nobody is asked and the move starts at once. With it, an answer of
            // false ends here, before moveToOwnPrinter is called.
            if (!mayChange || (await mayChange())) run(moveToOwnPrinter(branchId, job, name))
          }}
        />
      )}
    </div>
  )
}

interface OwnPrintersProps {
  isBusy: boolean
  slips: string
  onChoose: (name: string) => void
}

function OwnPrinters({ isBusy, slips, onChoose }: OwnPrintersProps) {
  const [printers, setPrinters] = useState<readonly FoundPrinter[]>([])
  const [isScanning, setScanning] = useState(false)

  async function scan() {
    setScanning(true)
    try {
      const { qz, printers: found } = await findPrinters(modeOfDevice())
      // An empty qz is let through, since the scan then reports no such state. Any other value
      // than 'connected' stops here and leaves the earlier list on screen.
      if (qz && qz !== 'connected') {
        notify.error('QZ Tray is not running on this terminal')
        return
      }
      // Set even when nothing was found, so buttons of an earlier scan disappear along with the
      // error message.
      setPrinters(found)
      if (found.length > 0) notify.success(`Found ${counted(found.length, 'local printer')}`)
      else notify.error('No local printers found')
    } catch (error) {
      notify.error(failureText(error, 'Failed to scan QZ printers'))
    } finally {
      // Runs after the early return above too, so the scan button comes back in each case.
      setScanning(false)
    }
  }

  return (
    <div className="flex flex-wrap items-center gap-2">
      <span className="text-control">Local QZ printers</span>
      <Button variant="outline" disabled={isScanning} onClick={scan}>
        {isScanning ? 'Scanning...' : 'Scan QZ'}
      </Button>
      {printers.length === 0 && (
        <p className="basis-full text-muted-foreground text-sm">
          If the saved list is empty, scan QZ Tray and pick the Windows printer name directly.
        </p>
      )}
      {printers.map(({ name, displayName }) => (
        <Button key={name} variant="outline" disabled={isBusy} onClick={() => onChoose(name)}>
          {displayName}
        </Button>
      ))}
      {printers.length > 0 && (
        <p className="basis-full text-muted-foreground text-sm">
          This terminal prints its {slips} there from then on, until another printer is chosen in Terminal
          Settings.
        </p>
      )}
    </div>
  )
}
