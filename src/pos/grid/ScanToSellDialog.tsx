import { CircleAlert, ScanBarcode } from 'lucide-react'
import { useRef, useState } from 'react'
import { usePermission } from '@/backoffice/permissions/usePermissions'
import { normalizeBarcode } from '@/shared/barcodes'
import { posAudit } from '@/terminal/session/posAudit'
import { ManagerOverrideDialog } from '@/terminal/staff/ManagerOverrideDialog'
import type { Approver } from '@/terminal/staff/managerOverride'
import { getTerminalAuth } from '@/terminal/terminalAuth'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/Dialog'
import { Input } from '@/ui/Input'

interface ScanToSellDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  productId: string
  productName: string
  acceptedBarcodes: readonly string[]
  resolveOwner: (code: string) => { id: string; name: string } | null
  customerId: string | null | undefined
  branchId: string | null | undefined
  onConfirmed: (how: 'scan' | 'override') => void
}

/** Has the item in the customer's hand scanned, so that no look-alike is rung up in its place. */
export function ScanToSellDialog({ open, onOpenChange, ...props }: ScanToSellDialogProps) {
  const { productId, productName, acceptedBarcodes, resolveOwner, customerId, branchId, onConfirmed } = props
  const [text, setText] = useState('')
  const [refusal, setRefusal] = useState('')
  const [isAskingManager, setAskingManager] = useState(false)
  const { hasPermission } = usePermission('allow_selling_via_lookup', customerId, branchId)
  const field = useRef<HTMLInputElement>(null)

  function check() {
    const code = normalizeBarcode(text)
    if (!code) return
    if (acceptedBarcodes.includes(code)) return onConfirmed('scan')
    const owner = resolveOwner(code)
    setRefusal(
      owner && owner.id !== productId
        ? `Wrong item. You scanned "${owner.name}" but the till is selling "${productName}". Scan the ${productName} in your hand, or pick the scanned item instead.`
        : `Barcode ${code} is not on "${productName}". Scan the item in your hand.`,
    )
    setText('')
    field.current?.focus()
  }

  function sellWithoutScan(approver?: Approver) {
    // The customer doesn't wait for the note.
    void posAudit({
      actionType: 'scan_to_sell_override',
      customerId,
      branchId,
      terminalId: getTerminalAuth({ branchId })?.terminalId,
      context: 'pos_scan_to_sell',
      override: {
        method: approver ? 'manager_pin' : 'permission',
        authorizedById: approver?.userId,
        authorizedByName: approver?.fullName,
        level: approver?.level,
      },
      extra: { product_id: productId, product_name: productName },
    })
    onConfirmed('override')
  }

  return (
    <>
      <Dialog open={open && !isAskingManager} onOpenChange={onOpenChange}>
        <DialogContent
          onOpenAutoFocus={(event) => {
            event.preventDefault()
            field.current?.focus()
          }}
        >
          <DialogHeader>
            <DialogTitle className="flex items-center gap-2">
              <ScanBarcode aria-hidden className="size-5 shrink-0 text-primary" />
              Scan required
            </DialogTitle>
            <DialogDescription>
              Scan the barcode on the <strong className="text-foreground">{productName}</strong> you are
              selling.
            </DialogDescription>
          </DialogHeader>
          <DialogBody className="grid gap-3">
            <Input
              ref={field}
              aria-label="Barcode"
              placeholder="Scan barcode…"
              autoComplete="off"
              inputMode="none"
              className="h-control-lg font-mono text-xl"
              value={text}
              onValueChange={(next) => {
                setText(next)
                setRefusal('')
              }}
              onKeyDown={(event) => {
                if (event.key === 'Enter') check()
              }}
            />
            {acceptedBarcodes.length === 0 && (
              <p className="rounded-md bg-warning/15 p-3 text-warning">
                This product has no barcode captured yet. A manager override is required to sell it.
              </p>
            )}
            {/* Keeps its place while it is empty, so that no button moves under a finger. */}
            <div role="alert" className="flex min-h-15 gap-2 text-destructive">
              {refusal && (
                <>
                  <CircleAlert aria-hidden className="mt-0.5 size-4 shrink-0" />
                  <p>{refusal}</p>
                </>
              )}
            </div>
          </DialogBody>
          <DialogFooter>
            <Button variant="outline" size="lg" onClick={() => onOpenChange(false)}>
              Cancel
            </Button>
            <Button
              variant="secondary"
              size="lg"
              onClick={() => (hasPermission ? sellWithoutScan() : setAskingManager(true))}
            >
              Sell without scan
            </Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
      <ManagerOverrideDialog
        open={isAskingManager}
        onOpenChange={setAskingManager}
        title="Manager override"
        description={`Authorise selling "${productName}" without a barcode scan.`}
        customerId={customerId}
        branchId={branchId}
        onAuthorized={sellWithoutScan}
      />
    </>
  )
}
