/*
 * Lays out one delivery as labelled facts under its order number, or under 'Order' where it has
 * none. It reads and changes nothing itself: the order comes from the caller, who also decides
 * what closing does.
 */
import { capitalised } from '@/shared/capitals'
import { dateTime } from '@/shared/officeText'
import { telephoneLink } from '@/shared/phone'
import { RecordFacts } from '@/ui/page/RecordFacts'
import type { ListedDelivery } from './deliveryOrders'

interface DeliveryDetailsProps {
  order: ListedDelivery
  onClose: () => void
}

/** An address and its notes are longer than a line of the list, and whoever drives reads them on a phone. */
export const DeliveryDetails = ({ order, onClose }: DeliveryDetailsProps) => (
  <RecordFacts
    title={order.order_number ?? 'Order'}
    onClose={onClose}
    facts={[
      { label: 'Status', value: capitalised(order.status) },
      { label: 'Customer', value: order.customer_name },
      { label: 'Phone', value: <Phone number={order.customer_phone} /> },
      { label: 'Address', value: order.delivery_address },
      { label: 'Notes', value: order.delivery_notes || '—' },
      { label: 'Driver', value: order.driver_name || '—' },
      { label: 'Driver phone', value: <Phone number={order.driver_phone} /> },
      { label: 'Branch', value: order.branches?.name ?? '—' },
      { label: 'Created', value: dateTime(order.created_at) },
      { label: 'Dispatched', value: dateTime(order.dispatched_at) },
      { label: 'Delivered', value: dateTime(order.delivered_at) },
    ]}
  />
)

/**
 * Shows the number as it is stored and leaves the link's target to telephoneLink. A null or empty
 * number gives a dash instead of a link. Being a const below its use is no trouble, since
 * DeliveryDetails renders only after the module has loaded.
 */
const Phone = ({ number }: { number: string | null }) =>
  number ? (
    <a className="focus-ring rounded-sm text-primary underline" href={telephoneLink(number)}>
      {number}
    </a>
  ) : (
    '—'
  )
