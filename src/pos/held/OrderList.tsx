import type { ReactNode } from 'react'
import { Button } from '@/ui/Button'
import { Alert } from '@/ui/page/Alert'
import { Skeleton } from '@/ui/page/Skeleton'
import type { HeldOrder } from './heldOrders'

export interface CardActions {
  /** The order that is on its way to the screen, or out of the list. */
  busyId: string | null
  onRecall: (order: HeldOrder) => void
  onRemove: (order: HeldOrder) => void
}

interface OrderListProps {
  orders: HeldOrder[] | undefined
  isFailed: boolean
  retry: () => unknown
  empty: ReactNode
  children: (order: HeldOrder) => ReactNode
}

/** What is there is shown also when the rest could not be read. */
export function OrderList({ orders, isFailed, retry, empty, children }: OrderListProps) {
  return (
    <>
      {isFailed && (
        <Alert
          variant="warning"
          title="The branch's orders could not be read"
          actions={
            <Button variant="outline" onClick={retry}>
              Try again
            </Button>
          }
        >
          They are safe. What this till holds itself is shown.
        </Alert>
      )}
      {orders?.length === 0 && !isFailed && empty}
      <div className="grid items-start gap-3 sm:grid-cols-2">
        {orders ? orders.map(children) : [0, 1].map((at) => <Skeleton key={at} className="h-44" />)}
      </div>
    </>
  )
}
