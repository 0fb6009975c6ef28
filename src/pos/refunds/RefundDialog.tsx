import { useState } from 'react'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { isCreditNote } from '../documents/findSales'
import { SaleFinder } from '../documents/SaleFinder'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { SHEET } from '../payment/sheet'
import { useTillDialog, useTillState } from '../till/useTill'
import { REFUNDS_NEED_A_LINE } from './giveRefund'
import { RefundSale } from './RefundSale'
import { SalesToRefund } from './SalesToRefund'

/** Finds the sale that the customer brings back, and takes back a part or all of it. */
export default function RefundDialog() {
  const { open, onOpenChange } = useTillDialog('refund')
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  // Gone at once, like the payment that follows it in its place.
  if (!open || !branchId) return null
  return <Refund branchId={branchId} onOpenChange={onOpenChange} />
}

interface RefundProps {
  branchId: string
  onOpenChange: (open: boolean) => void
}

function Refund({ branchId, onOpenChange }: RefundProps) {
  const [saleId, setSaleId] = useState<string | null>(null)
  const [isBusy, setBusy] = useState(false)
  return (
    // What has been asked for can't be called back.
    <Dialog open onOpenChange={(next) => !isBusy && onOpenChange(next)}>
      <DialogContent
        // While a sale is looked for, its receipt is scanned.
        {...(saleId ? TAKES_NO_SCANS : {})}
        className={`${SHEET} sm:max-w-[64rem]`}
        holdsPage={false}
        aria-describedby={undefined}
        aria-busy={isBusy}
      >
        <DialogHeader>
          <DialogTitle className="text-3xl leading-9 tracking-tight">Process Refund</DialogTitle>
        </DialogHeader>
        <DialogBody className="flex flex-col overflow-hidden sm:pr-2 sm:pb-2">
          {saleId ? (
            <RefundSale
              branchId={branchId}
              saleId={saleId}
              isBusy={isBusy}
              setBusy={setBusy}
              onBack={() => setSaleId(null)}
              onDone={() => onOpenChange(false)}
            />
          ) : (
            <SaleFinder
              branchId={branchId}
              placeholder="Search by order number..."
              noneText="No completed sales found"
              offlineText={REFUNDS_NEED_A_LINE}
              // What has been given back already doesn't come back once more.
              isOffered={(sale) => !isCreditNote(sale)}
              list={SalesToRefund}
              action="Select"
              onChoose={({ id }) => setSaleId(id)}
            />
          )}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}
