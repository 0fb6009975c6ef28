/*
 * Lists the printers it is given in two groups, by transport, and lets each be tried with a fixed
 * test slip. The parent supplies the list and says whether a search is running; the only state
 * here is each row's own printing flag. A test goes through the Android raw print call and ends in
 * a toast.
 */
import { LoaderCircle, Printer } from 'lucide-react'
import { useState } from 'react'
import type { SystemPrinter } from '@/core/shell/bridge'
import { isAndroidTerminal } from '@/core/shell/platform'
import { HARDWARE_TEST_PRINT } from '@/core/shell/printBridge'
import { androidPrintRaw } from '@/printing/transports/android'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { notify } from '@/ui/layers/toast'
import { Card, CardContent, CardDescription, CardHeader, CardTitle } from '@/ui/page/Card'

/**
 * The time limit handed to the print call for a test slip: 15 seconds.
 */
const PRINT_LIMIT_MS = 15_000

interface HardwarePrintersProps {
  printers: readonly SystemPrinter[]
  /**
   * Holds back the hint that nothing was detected, so it does not appear before the search has
   * ended.
   */
  isSearching: boolean
}

export function HardwarePrinters({ printers, isSearching }: HardwarePrintersProps) {
  const android = isAndroidTerminal()
  // A printer with any other transport lands in neither list, yet it still counts in
  // `printers.length` and so keeps the hint below from showing.
  const by = (transport: string) => printers.filter((printer) => printer.transport === transport)
  return (
    <Card>
      <CardHeader>
        <CardTitle>Printers</CardTitle>
        <CardDescription>
          {android
            ? 'Paired Bluetooth and attached USB ESC/POS printers. Network printers are configured per terminal as tcp:HOST:9100.'
            : 'Printer discovery on this screen applies to the Android terminal shell.'}
        </CardDescription>
      </CardHeader>
      <CardContent className="grid gap-4">
        <PrinterList title="Bluetooth (paired)" printers={by('bluetooth')} />
        <PrinterList title="USB" printers={by('usb')} />
        {android && !isSearching && printers.length === 0 && (
          <p className="text-muted-foreground text-sm">
            No Bluetooth or USB printers detected. Pair the printer in Android settings (or plug in the USB
            cable and approve the prompt), then refresh.
          </p>
        )}
      </CardContent>
    </Card>
  )
}

/**
 * Rows are keyed by `name`, so names must be unique within a group.
 */
function PrinterList({ title, printers }: { title: string; printers: readonly SystemPrinter[] }) {
  return (
    <section className="grid gap-2">
      <h3 className="font-medium text-sm">{title}</h3>
      {printers.length === 0 ? (
        <p className="text-muted-foreground text-sm">None detected.</p>
      ) : (
        <ul className="divide-y rounded-md border">
          {printers.map((printer) => (
            <PrinterRow key={printer.name} printer={printer} />
          ))}
        </ul>
      )}
    </section>
  )
}

function PrinterRow({ printer: { name, displayName, hasPermission } }: { printer: SystemPrinter }) {
  // Kept per row, so a test on one printer leaves the buttons of the others enabled.
  const [printing, setPrinting] = useState(false)

  async function test() {
    // Set before the await, so the button is disabled while the slip is being sent and a second
    // tap starts no second print.
    setPrinting(true)
    try {
      // The printer is addressed by `name`; `displayName` is only for reading.
      await androidPrintRaw(name, HARDWARE_TEST_PRINT, { timeoutMs: PRINT_LIMIT_MS })
      notify.success('Test slip sent to the printer.')
    } catch (error) {
      notify.error(failureText(error, 'Test print failed.'))
    } finally {
      // Runs after success and failure alike; without it a failed test would leave the button
      // disabled.
      setPrinting(false)
    }
  }

  // Only an explicit false brings up the permission badge, so an undefined `hasPermission` shows
  // none. The badge does not disable the test.
  return (
    <li className="flex items-center gap-3 p-3">
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium">{displayName}</p>
        <p className="truncate text-muted-foreground text-xs">{name}</p>
        {hasPermission === false && (
          <Badge variant="secondary" className="mt-1">
            Permission needed
          </Badge>
        )}
      </div>
      <Button variant="outline" disabled={printing} onClick={test}>
        {printing ? <LoaderCircle className="animate-spin" /> : <Printer />}
        Test print
      </Button>
    </li>
  )
}
