/*
 * A dialog that looks for QZ Tray as it opens, then shows its state, its printers and the help for
 * setting it up. One hook supplies the status, the printers and the scan, and the sections receive
 * its whole result, so a scan started in one is seen in the other. An iPad or iPhone gets advice
 * on other ways to print instead, and no scan. The two log panels appear on every device.
 */
import { LoaderCircle } from 'lucide-react'
import { useEffect, useState } from 'react'
import { isAppleTouchDevice } from '@/core/shell/platform'
import { Button } from '@/ui/Button'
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
import { Section } from '@/ui/page/Section'
import { QZ_DOWNLOAD_PAGE } from '../qz/qzAddresses'
import { CertificateHelp, CertificateLinks } from './CertificateHelp'
import { ActivityLogPanel, PrintLogPanel } from './LogPanels'
import { testQzPrinter, useQzTray } from './qzSetup'

interface QzTraySetupDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** Asked before a log is emptied. Looking and trying are free to everybody. */
  mayChange: () => Promise<boolean>
}

const GUIDE_URL = 'https://qz.io/docs/getting-started'

/** Gets QZ Tray to work on this terminal, from its download to a silent print. */
export default function QzTraySetupDialog({ open, onOpenChange, mayChange }: QzTraySetupDialogProps) {
  // Called once, here, so that the agent and printer sections share one state. Calling it in each
  // section would give each its own.
  const tray = useQzTray()
  // Taken out so that the effect depends on the function alone and not on the whole result. It has
  // to keep its identity between renders, or each new one would start another scan while the
  // dialog is open.
  const { scan } = tray
  const isApple = isAppleTouchDevice()
  // Scans at each opening, so a QZ Tray started in the meantime is found without a click. Closing
  // the dialog runs the effect too, but then the condition fails.
  useEffect(() => {
    if (open && !isApple) void scan()
  }, [open, isApple, scan])
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="sm:max-w-3xl">
        <DialogHeader>
          <DialogTitle>{isApple ? 'Printing from an iPad or iPhone' : 'QZ Tray Setup'}</DialogTitle>
          <DialogDescription>
            {isApple
              ? 'QZ Tray runs on Windows, macOS and Linux only.'
              : 'Verify the QZ Tray local agent is running and discover thermal/laser printers attached to this terminal.'}
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="grid content-start gap-6">
          {isApple ? (
            <AppleWays />
          ) : (
            <>
              <Agent {...tray} />
              <Printers {...tray} />
              <CertificateHelp />
              <Troubleshooting />
            </>
          )}
          <ActivityLogPanel mayChange={mayChange} />
          <PrintLogPanel mayChange={mayChange} />
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={() => onOpenChange(false)}>
            Close
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * Takes the place of all the QZ Tray sections, as none of their steps can be carried out on such a
 * device.
 */
const AppleWays = () => (
  <ul className="list-disc space-y-1 pl-5 text-control">
    <li>
      Receipts come out of any AirPrint printer. Choose “Print dialog” in Terminal Settings, under “Receipt
      printer &amp; cash drawer”.
    </li>
    <li>Use Safari: other browsers may print the whole screen in place of the receipt.</li>
    <li>The cash drawer opens with its key.</li>
    <li>Kitchen slips come out at whichever other till of the branch reaches their printer.</li>
  </ul>
)

/**
 * Derived from the hook, so the sections follow when its result changes.
 */
type Tray = ReturnType<typeof useQzTray>

/**
 * Gives weight to the one button that helps next. When QZ Tray is missing that is the download,
 * and when it is merely not connected it is the scan. Once connected, no button stands out.
 */
function Agent({ status, isScanning, scan }: Tray) {
  // Decides the label too: the same scan connects first when there is no connection, and
  // afterwards only refreshes the list.
  const isConnected = status === 'connected'
  // It was just looked for.
  const isMissing = status === 'not_installed' && !isScanning
  return (
    <Section
      title="Agent Status"
      note="QZ Tray must be installed and running on this device."
      action={<AgentBadge status={status} isScanning={isScanning} />}
    >
      <div className="flex flex-wrap gap-2">
        <Button
          variant={isConnected || isMissing ? 'outline' : 'default'}
          disabled={isScanning}
          onClick={scan}
        >
          {isScanning && <LoaderCircle aria-hidden className="animate-spin" />}
          {isConnected ? 'Re-scan Printers' : 'Connect & Scan'}
        </Button>
        <Button asChild variant={isMissing ? 'default' : 'outline'}>
          <a href={QZ_DOWNLOAD_PAGE} target="_blank" rel="noreferrer">
            Download QZ Tray
          </a>
        </Button>
        <Button asChild variant="outline">
          <a href={GUIDE_URL} target="_blank" rel="noreferrer">
            Setup Guide
          </a>
        </Button>
      </div>
    </Section>
  )
}

/**
 * The order of the checks matters. A connected agent stays "Connected" during a new scan, and
 * "Connecting" hides an earlier failure while the next attempt runs. Any status left over counts
 * as not connected.
 */
function AgentBadge({ status, isScanning }: Pick<Tray, 'status' | 'isScanning'>) {
  if (status === 'connected') return <Badge variant="success">Connected</Badge>
  if (isScanning) return <Badge variant="secondary">Connecting</Badge>
  return <Badge variant="destructive">{status === 'not_installed' ? 'Not Installed' : 'Not Connected'}</Badge>
}

const NOTE = 'rounded-md border border-dashed px-4 py-3 text-control text-muted-foreground'

/**
 * Shows exactly one of three things: a request to connect, a note that nothing was found, or the
 * list. Printers are listed only while connected, so none can be tested through an agent that is
 * gone. The certificate buttons close the section in every case, just above the help that refers
 * to them.
 */
function Printers({ status, printers }: Tray) {
  // The name of the printer under test, or null. Names also serve as the keys of the list, so they
  // have to be unique.
  const [testing, setTesting] = useState<string | null>(null)
  const isConnected = status === 'connected'

  async function test(name: string) {
    // Set before the wait, so that the button of this printer is disabled and spins at once, while
    // the others stay usable.
    setTesting(name)
    await testQzPrinter(name)
    setTesting(null)
  }

  return (
    <Section
      title="Detected Printers"
      note="To print receipts or kitchen slips on one of them, choose it in Terminal Settings."
      action={<span>{printers.length} found</span>}
    >
      <div className="grid gap-3">
        {!isConnected && <p className={NOTE}>Connect to QZ Tray to discover printers.</p>}
        {isConnected && printers.length === 0 && (
          <p className={NOTE}>No printers detected. If you just allowed access in QZ Tray, click Re-scan.</p>
        )}
        {isConnected && printers.length > 0 && (
          <ul className="divide-y divide-hairline">
            {printers.map(({ name, isDefault }) => (
              <li key={name} className="flex items-center justify-between gap-3 py-2">
                <div className="min-w-0">
                  <p className="break-words font-medium">{name}</p>
                  {isDefault && <p className="text-muted-foreground text-sm">System default</p>}
                </div>
                <Button variant="outline" disabled={testing === name} onClick={() => test(name)}>
                  {testing === name && <LoaderCircle aria-hidden className="animate-spin" />}
                  Test Print
                </Button>
              </li>
            ))}
          </ul>
        )}
        <CertificateLinks />
      </div>
    </Section>
  )
}

/**
 * Fixed advice that doesn't depend on the status found, so it can be read even when everything
 * seems connected.
 */
const Troubleshooting = () => (
  <Section title="Troubleshooting">
    <ul className="list-disc space-y-1 pl-5 text-control">
      <li>Make sure the QZ Tray icon is visible in your system tray.</li>
      <li>On first connect, accept the QZ Tray confirmation dialog on this PC.</li>
      <li>Browsers may block self-signed certificates — visit https://localhost:8181 once to trust it.</li>
      <li>Use the Printers section in admin to permanently bind a QZ printer to this terminal.</li>
    </ul>
  </Section>
)
