import { Ticket } from 'lucide-react'
import { useState } from 'react'
import { clearProblem, showProblem } from '@/auth/problem'
import { Button } from '@/ui/Button'
import { EmptyState } from '@/ui/EmptyState'
import { Input } from '@/ui/Input'
import { HeldOrderCard } from './HeldOrderCard'
import type { HeldOrder } from './heldOrders'
import { type CardActions, OrderList } from './OrderList'

interface VoucherTabProps extends CardActions {
  orders: HeldOrder[] | undefined
  isFailed: boolean
  retry: () => unknown
}

export function VoucherTab({ orders, isFailed, retry, ...actions }: VoucherTabProps) {
  return (
    <div className="grid gap-3">
      <VoucherCode orders={orders ?? []} onFound={actions.onRecall} />
      <OrderList
        orders={orders}
        isFailed={isFailed}
        retry={retry}
        empty={
          <EmptyState
            icon={Ticket}
            title="No unpaid kiosk vouchers"
            description={'Vouchers appear here when customers choose "Pay Cash at Counter" on a kiosk.'}
          />
        }
      >
        {(order) => (
          <HeldOrderCard
            key={order.id}
            order={order}
            {...actions}
            recallLabel="Take Cash Payment"
            className="border-warning"
            note={[order.customer_name || 'Guest', placeOf(order), expiryOf(order)]
              .filter(Boolean)
              .join(' · ')}
          >
            <span className="font-mono text-2xl tracking-widest">{order.voucher_code}</span>
          </HeldOrderCard>
        )}
      </OrderList>
    </div>
  )
}

const placeOf = ({ order_type }: HeldOrder) => (order_type === 'dinein' ? 'Dine In' : 'Take Away')

function expiryOf({ voucher_expires_at: expiry }: HeldOrder): string | null {
  if (!expiry) return null
  const minutes = Math.max(0, Math.round((Date.parse(expiry) - Date.now()) / 60_000))
  return `expires in ${minutes}m`
}

const LONGEST_CODE = 12
const SHORTEST_CODE = 4

function VoucherCode({ orders, onFound }: { orders: HeldOrder[]; onFound: (order: HeldOrder) => void }) {
  const [text, setText] = useState('')
  function load() {
    const code = text.trim()
    if (code.length < SHORTEST_CODE) return showProblem('Enter a voucher code')
    const voucher = orders.find(({ voucher_code }) => voucher_code?.toUpperCase() === code)
    if (!voucher) return showProblem('Voucher not found or already paid/expired')
    clearProblem()
    setText('')
    onFound(voucher)
  }
  return (
    <form
      className="flex gap-2"
      onSubmit={(event) => {
        event.preventDefault()
        load()
      }}
    >
      <Input
        autoComplete="off"
        spellCheck={false}
        aria-label="Voucher code"
        placeholder="Enter voucher code (e.g. K7XQ2M9P)"
        maxLength={LONGEST_CODE}
        className="h-control-lg font-mono text-lg"
        value={text}
        onValueChange={(typed) => setText(typed.toUpperCase())}
      />
      <Button type="submit" size="lg">
        Load
      </Button>
    </form>
  )
}
