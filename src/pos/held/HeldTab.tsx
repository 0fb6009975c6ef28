import { formatDistance } from 'date-fns'
import { PauseCircle } from 'lucide-react'
import { useState } from 'react'
import { backendNow } from '@/device/backendClock'
import { itemsText } from '@/sale/cart/itemsText'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import { EmptyState } from '@/ui/page/EmptyState'
import { HeldOrderCard } from './HeldOrderCard'
import type { HeldOrder } from './heldOrders'
import { type CardActions, OrderList } from './OrderList'

interface HeldTabProps extends CardActions {
  orders: HeldOrder[] | undefined
  isFailed: boolean
  retry: () => unknown
  /** Of the sale on the screen. */
  lineCount: number
  onHold: (label: string) => Promise<boolean>
}

export function HeldTab({ orders, isFailed, retry, lineCount, onHold, ...actions }: HeldTabProps) {
  return (
    <div className="grid gap-3">
      {lineCount > 0 && <HoldCurrent lineCount={lineCount} onHold={onHold} />}
      <OrderList
        orders={orders}
        isFailed={isFailed}
        retry={retry}
        empty={<EmptyState icon={PauseCircle} title="No held orders" />}
      >
        {(order) => (
          <HeldOrderCard
            key={order.id}
            order={order}
            {...actions}
            recallLabel="Recall"
            note={formatDistance(order.held_at, backendNow(), { addSuffix: true })}
          >
            {order.customer_name || 'Unnamed Order'}
          </HeldOrderCard>
        )}
      </OrderList>
    </div>
  )
}

function HoldCurrent({ lineCount, onHold }: Pick<HeldTabProps, 'lineCount' | 'onHold'>) {
  const [label, setLabel] = useState<string | null>(null)
  const [isRunning, setRunning] = useState(false)
  if (label === null) {
    return (
      <Button size="lg" className="w-full" onClick={() => setLabel('')}>
        <PauseCircle />
        Hold Current Order ({itemsText(lineCount)})
      </Button>
    )
  }
  return (
    <form
      className="flex gap-2"
      onSubmit={async (event) => {
        event.preventDefault()
        if (isRunning) return
        setRunning(true)
        if (await onHold(label)) setLabel(null)
        setRunning(false)
      }}
    >
      <Input
        autoFocus
        autoComplete="off"
        aria-label="Order label (optional)"
        placeholder="Order label (optional)"
        className="h-control-lg"
        value={label}
        onValueChange={setLabel}
      />
      <Button type="submit" size="lg" disabled={isRunning}>
        Hold
      </Button>
      <Button variant="outline" size="lg" onClick={() => setLabel(null)}>
        Cancel
      </Button>
    </form>
  )
}
