/*
 * Shows the branch's web order queue in a dialog, with the number of web orders in its title.
 * Whether it is open lives in the till's dialog state under 'onlineOrders', and a picked order
 * goes to loadWebOrder by its id.
 */
import { Globe } from 'lucide-react'
import { WebOrderQueue } from '@/online/queue/WebOrderQueue'
import { Dialog, DialogBody, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { SheetContent } from '@/ui/layers/Sheet'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { useTill, useTillDialog, useTillState } from '../till/useTill'
import { useExternalOrderCounts } from './useExternalOrders'
import { loadWebOrder } from './webOrders'

/** The branch's web shop, over the till: tills have nobody who is signed in to the back office. */
export default function OnlineOrdersSheet() {
  const till = useTill()
  const { open, onOpenChange } = useTillDialog('onlineOrders')
  const session = useTillState(({ place }) => place.session)
  const { businessName, branchData } = useTillState(({ place }) => place)
  // Shares the query of the external orders list, so the number follows its polls. Without a
  // branch that query is disabled and the count is 0.
  const { wooCount } = useExternalOrderCounts(session?.branch_id)
  // Stands after the hooks, since React needs the same hooks in the same order at each render.
  if (!session?.branch_id) return null
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <SheetContent
        {...TAKES_NO_SCANS}
        aria-describedby={undefined}
        className="top-(--messages) sm:max-w-2xl"
      >
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <Globe aria-hidden className="size-5" />
            Online orders{wooCount > 0 && ` (${wooCount})`}
          </DialogTitle>
        </DialogHeader>
        <DialogBody>
          <WebOrderQueue
            branchId={session.branch_id}
            storeName={businessName}
            branchName={branchData?.name}
            mayCancel
            onLoad={async ({ id }) => {
              // A falsy answer leaves the sheet open, so that another order can be picked.
              if (await loadWebOrder(till, id)) onOpenChange(false)
            }}
          />
        </DialogBody>
      </SheetContent>
    </Dialog>
  )
}
