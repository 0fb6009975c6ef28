import { CircleAlert, ScanBarcode } from 'lucide-react'
import { useRef, useState } from 'react'
import { getTerminalAuth } from '@/device/terminalAuth'
import { normalizeBarcode } from '@/shared/barcodes'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { posAudit } from '@/terminal/session/posAudit'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { playNotSoldSound } from '../alertSounds'
import type { Allowance } from '../till/tillRights'
import type { BarcodeMatch } from './findByBarcode'
import { useProductCodes } from './useProductCodes'

export interface ScanToSellDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  product: CatalogueRow['product']
  /** Tells whose the code is that was scanned in place of the product's. */
  catalogue: readonly CatalogueRow[]
  tenantId: string | null | undefined
  branchId: string | null | undefined
  /** Asks whether this product may go without a scan; null when it may not. */
  allowWithoutScan: (productName: string) => Promise<Allowance | null>
  /** With what was scanned, which may be a whole pack of the product or one of its variants. Null: sold without. */
  onConfirmed: (scanned: BarcodeMatch | null) => void
}

/** Has the item in the customer's hand scanned, so that no look-alike is rung up in its place. */
export function ScanToSellDialog({ open, onOpenChange, ...props }: ScanToSellDialogProps) {
  const { product, catalogue, tenantId, branchId, allowWithoutScan, onConfirmed } = props
  const codes = useProductCodes(catalogue, { tenantId, branchId })
  const accepted = codes.codesOf(product)
  const [text, setText] = useState('')
  const [refusal, setRefusal] = useState('')
  const [isAsking, setAsking] = useState(false)
  const field = useRef<HTMLInputElement>(null)

  function check() {
    const code = normalizeBarcode(text)
    if (!code) return
    const found = codes.find(code)
    const isProduct = found?.row.product.id === product.id
    // A code that two products share proves both.
    if (isProduct || accepted.has(code)) return onConfirmed(isProduct ? found : null)
    playNotSoldSound()
    const owner = found?.row.product.name ?? (codes.isTaken(code) ? 'another product' : null)
    setRefusal(
      owner
        ? `Wrong item. You scanned "${owner}" but the till is selling "${product.name}". Scan the ${product.name} in your hand, or pick the scanned item instead.`
        : `Barcode ${code} is not on "${product.name}". Scan the item in your hand.`,
    )
    setText('')
    field.current?.focus()
  }

  async function sellWithoutScan() {
    setAsking(true)
    const override = await allowWithoutScan(product.name)
    setAsking(false)
    if (!override) return
    // The customer doesn't wait for the note.
    void posAudit({
      actionType: 'scan_to_sell_override',
      tenantId,
      branchId,
      terminalId: getTerminalAuth({ branchId })?.terminalId,
      context: 'pos_scan_to_sell',
      override,
      extra: { product_id: product.id, product_name: product.name },
    })
    onConfirmed(null)
  }

  return (
    <Dialog open={open && !isAsking} onOpenChange={onOpenChange}>
      <DialogContent
        onOpenAutoFocus={(event) => {
          event.preventDefault()
          field.current?.focus()
        }}
      >
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <ScanBarcode aria-hidden className="size-5 shrink-0 text-muted-foreground" />
            Scan required
          </DialogTitle>
          <DialogDescription>
            Scan the barcode on the <strong className="text-foreground">{product.name}</strong> you are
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
            onEnter={check}
          />
          {accepted.size === 0 && (
            <p className="rounded-md bg-warning/15 p-3 text-warning">
              This product has no barcode captured yet. A manager override is required to sell it.
            </p>
          )}
          {/* Keeps its place while it is empty, so that no button moves under a finger. */}
          <div role="alert" className="flex min-h-24 gap-2 text-destructive">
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
          <Button variant="outline" size="lg" onClick={sellWithoutScan}>
            Sell without scan
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
