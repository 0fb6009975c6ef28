import { TriangleAlert } from 'lucide-react'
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
import { QZ_DOWNLOAD_PAGE, QZ_LOCAL_PAGE } from '../qz/qzAddresses'

interface QzHelpDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** Looks for printers again, once the dialog has closed. */
  onScanAgain: () => void
}

export function QzHelpDialog({ open, onOpenChange, onScanAgain }: QzHelpDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="sm:max-w-2xl">
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <TriangleAlert aria-hidden className="size-5 text-warning" />
            Can't connect to QZ Tray
          </DialogTitle>
          <DialogDescription>
            Most likely cause: Browser security blocks the local QZ Tray connection
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="grid content-start gap-5">
          <p>
            This site comes over HTTPS, so the browser wants a secure connection to QZ Tray too, at
            wss://localhost:8181. QZ Tray signs its certificate itself. Until somebody trusts that
            certificate, the browser blocks the connection and says nothing of it.
          </p>
          <section className="grid gap-2">
            <h3 className="font-semibold">Fix (one-time, takes 30 seconds)</h3>
            <ol className="grid list-decimal gap-1.5 pl-5">
              <li>Make sure QZ Tray is running on this computer.</li>
              <li>
                Open{' '}
                <a href={QZ_LOCAL_PAGE} target="_blank" rel="noreferrer" className="text-primary underline">
                  {QZ_LOCAL_PAGE}
                </a>{' '}
                in a new tab.
              </li>
              <li>At the browser's privacy warning choose "Advanced → Proceed to localhost (unsafe)".</li>
              <li>Close that tab once a small "Connected" or blank page loads.</li>
              <li>Come back here and press "Try Scan Again".</li>
              <li>When QZ Tray itself asks, tick "Remember" and choose "Allow".</li>
            </ol>
          </section>
          <section className="grid gap-2">
            <h3 className="font-semibold">Other things to check</h3>
            <ul className="grid list-disc gap-1.5 pl-5">
              <li>QZ Tray is 2.2 or newer. Older ones take no secure connections from HTTPS pages.</li>
              <li>In QZ Tray, under "Advanced → Site Manager", this site is "Allowed" and not blocked.</li>
              <li>At least one printer is installed in the operating system.</li>
              <li>No firewall or antivirus blocks the local ports 8181 (WSS) and 8182 (WS).</li>
              <li>
                Some browsers, such as Brave or a hardened Firefox, block local connections from HTTPS pages.
                Try Chrome or Edge.
              </li>
            </ul>
          </section>
        </DialogBody>
        <DialogFooter>
          <Button asChild variant="outline">
            <a href={QZ_DOWNLOAD_PAGE} target="_blank" rel="noopener noreferrer">
              Download QZ Tray
            </a>
          </Button>
          <Button asChild variant="outline">
            <a href={QZ_LOCAL_PAGE} target="_blank" rel="noopener noreferrer">
              Open localhost:8181
            </a>
          </Button>
          <Button
            onClick={() => {
              onOpenChange(false)
              onScanAgain()
            }}
          >
            Try Scan Again
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
