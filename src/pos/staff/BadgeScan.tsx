/*
 * Shows the camera scanner for staff badges and turns what it reads into a code for the caller.
 * Text that holds no badge code, and camera errors, end in a message while the scanner stays.
 */
import { X } from 'lucide-react'
import { QrScanner } from '@/terminal/signin/QrScanner'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { readStaffBadge } from './staffSignIn'

interface BadgeScanProps {
  /**
   * A code doesn't close the scanner; that is left to the caller.
   */
  onCode: (code: string) => void
  onClose: () => void
}

export function BadgeScan({ onCode, onClose }: BadgeScanProps) {
  return (
    <section aria-labelledby="badge-scan" className="grid w-full max-w-sm gap-3">
      <div className="flex items-center justify-between">
        <h2 id="badge-scan" className="font-semibold text-lg">
          Scan Staff Badge
        </h2>
        <Button variant="ghost" size="icon" aria-label="Close" onClick={onClose}>
          <X />
        </Button>
      </div>
      <QrScanner
        startAtOnce
        hint="Point the camera at the staff QR badge"
        onScanSuccess={(text) => {
          // An empty result counts as unrecognised too, so `onCode` gets no empty code.
          const code = readStaffBadge(text)
          if (code) onCode(code)
          else notify.error('Unrecognised QR format')
        }}
        onScanError={(message) => notify.error(`Camera error: ${message}`)}
      />
    </section>
  )
}
