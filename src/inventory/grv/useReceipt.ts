import { isNoReply } from '@/shared/failures/failures'
import { dateTime } from '@/shared/officeText'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { askAtDesk, type DeliveryDesk } from '../easy-grv/deliveryDesk'
import { type Captures, capturedForReceipt, type ReceivableLine } from './capture'

interface Receipt {
  desk: DeliveryDesk
  grvId: string
  lines: readonly ReceivableLine[]
  captures: Captures
  isAnother?: boolean
}

/** Whoever reads the screen must know what has become of the delivery: his receipt, somebody else's, or none. */
async function receive({ desk, grvId, lines, captures, isAnother }: Receipt): Promise<boolean> {
  const receipt = await askAtDesk(desk, 'receive_goods', {
    grvId,
    captured: capturedForReceipt(lines, captures),
    isAnother,
  })
  const { sameDelivery } = receipt
  if (sameDelivery) {
    const isOther = await confirm({
      title: 'Possible duplicate delivery',
      consequence: `${sameDelivery.reference} was received on ${dateTime(sameDelivery.receivedAt)} as ${sameDelivery.number}. Received again, its goods would be in stock twice.`,
      action: 'It is a separate delivery',
      destructive: true,
    })
    return isOther && receive({ desk, grvId, lines, captures, isAnother: true })
  }
  if (!receipt.received && !receipt.isOwn) {
    notify.info(
      `${receipt.receivedBy ?? 'Somebody else'} received this delivery${receipt.receivedAt ? ` on ${dateTime(receipt.receivedAt)}` : ''}. Nothing was booked twice.`,
    )
  }
  return true
}

const REFRESHED = ['grv_headers', 'grv_lines', 'stock_list', 'branch_stock', 'purchase_orders', 'products']

/** Brings a delivery into the stock. `onDone` is called once it is there, whoever was first. */
export const useReceipt = (onDone: () => void) =>
  useSave(receive, {
    failure: 'Not received',
    onFailed(error) {
      const isUnknown = isNoReply(error)
      if (isUnknown)
        notify.error('No answer came, so it may be received. Try again: nothing is booked twice.')
      return isUnknown
    },
    refresh: REFRESHED,
    onSaved: (isDone) => isDone && onDone(),
  })
