/*
 * Lets a form pick a printer by name, from a list that a scan of this device fills. The options
 * are the stored value plus whatever the last scan found, without empties or repeats, and the
 * select stays disabled while there are none. One piece of state says which of two dialogs is
 * open, and both dialogs can start the same scan again. A scan that finds nothing or fails opens
 * the help dialog itself.
 */
import { Suspense, useState } from 'react'
import { counted } from '@/shared/counted'
import { failureText } from '@/shared/failures/failures'
import { onDemand } from '@/shared/onDemand'
import { Button } from '@/ui/Button'
import type { BoundField } from '@/ui/fields/Form'
import { Select } from '@/ui/fields/Select'
import { notify } from '@/ui/layers/toast'
import { findInstalledPrinters } from '../installedPrinters'
import { QzState, useQzStatus } from '../qz/QzState'
import { QZ_DOWNLOAD_PAGE } from '../qz/qzAddresses'
import { qzTrayService } from '../qz/qzTrayService'
import { QzHelpDialog } from './QzHelpDialog'

/**
 * Loaded when first rendered, so it is mounted only while open and inside a Suspense.
 */
const QzDiagnosticsDialog = onDemand(() => import('@/printing/qz/QzDiagnosticsDialog'))

/** Chooses a printer by the name that the system of this device has for it. */
export function SystemPrinterField({ value, ...field }: BoundField<string>) {
  const status = useQzStatus()
  // Lives as long as the field does. After a remount only the stored value is offered until
  // somebody scans again: with "A" stored, a scan that finds B and A gives A, B.
  const [names, setNames] = useState<readonly string[]>([])
  const [isScanning, setIsScanning] = useState(false)
  // One value for both dialogs, so opening one closes the other.
  const [dialog, setDialog] = useState<'help' | 'diagnostics' | null>(null)

  async function scan() {
    setIsScanning(true)
    try {
      const found = await findInstalledPrinters()
      setNames(found)
      if (found.length > 0) {
        notify.success(`Found ${counted(found.length, 'printer')}`)
        return
      }
      // By now the list is empty, so only the stored value is left to choose. Whether QZ Tray is
      // connected decides which advice fits: allow access, or start it.
      setDialog('help')
      if (qzTrayService.isConnected()) {
        notify.info('No printers found — see instructions to allow QZ Tray access')
      } else notify.error('QZ Tray is not running. Please install and start QZ Tray first.')
    } catch (error) {
      // A scan that throws doesn't reach setNames, so the names of an earlier scan stay
      // selectable.
      setDialog('help')
      notify.error(`Failed to scan: ${failureText(error)}`)
    } finally {
      // Runs after the early return for a success too, so the button is released on every path.
      setIsScanning(false)
    }
  }

  // What is stored may be the name on another device.
  const options = [...new Set([value, ...names])]
    .filter(Boolean)
    .map((name) => ({ value: name, label: name }))
  return (
    <div className="grid grid-cols-1 gap-1.5">
      <div className="flex gap-2">
        <Select
          {...field}
          value={value}
          options={options}
          disabled={options.length === 0}
          placeholder={names.length > 0 ? 'Select a printer' : 'Scan for printers first'}
        />
        <Button variant="outline" disabled={isScanning} onClick={scan}>
          {isScanning ? 'Scanning...' : 'Scan'}
        </Button>
      </div>
      <div className="grid gap-1 text-muted-foreground text-xs">
        <p>
          QZ Tray: <QzState />
        </p>
        {status === 'not_installed' && (
          <p>
            QZ Tray is not running.{' '}
            <a href={QZ_DOWNLOAD_PAGE} target="_blank" rel="noreferrer" className="text-primary underline">
              Download & install QZ Tray
            </a>
            , then restart your browser.
          </p>
        )}
        <p>
          Scan finds the printers of this computer. One that hangs on another till is chosen there, under
          Terminal Settings.
        </p>
      </div>
      <div className="flex flex-wrap gap-x-4">
        <Button variant="link" size="sm" className="px-0" onClick={() => setDialog('help')}>
          Printers not showing? Allow QZ Tray access
        </Button>
        <Button variant="link" size="sm" className="px-0" onClick={() => setDialog('diagnostics')}>
          Run connection diagnostics
        </Button>
      </div>
      <QzHelpDialog
        open={dialog === 'help'}
        onOpenChange={(open) => setDialog(open ? 'help' : null)}
        onScanAgain={scan}
      />
      {dialog === 'diagnostics' && (
        <Suspense>
          <QzDiagnosticsDialog open onOpenChange={() => setDialog(null)} onScanAgain={scan} />
        </Suspense>
      )}
    </div>
  )
}
