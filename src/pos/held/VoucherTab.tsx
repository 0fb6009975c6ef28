import { Ticket } from 'lucide-react'
import { useState } from 'react'
import { clearProblem, showProblem } from '@/auth/problem'
import { backendNow } from '@/device/backendClock'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import { EmptyState } from '@/ui/page/EmptyState'
import { HeldOrderCard } from './HeldOrderCard'
import { type HeldOrder, voucherCodeOf } from './heldOrders'
import { NO_SUCH_VOUCHER } from './loadVoucher'
import { type CardActions, OrderList } from './OrderList'
import { isVoucherCode, readVoucherCode } from './voucherCode'

interface VoucherTabProps extends CardActions {
  orders: HeldOrder[] | undefined
  isFailed: boolean
  retry: () => unknown
  /** Some were on a till's screen already: their guests come back with the same code. */
  held: HeldOrder[] | undefined
}

export function VoucherTab({ orders, held, isFailed, retry, ...actions }: VoucherTabProps) {
  return (
    <div className="grid gap-3">
      <VoucherCode orders={[...(orders ?? []), ...(held ?? [])]} onFound={actions.onRecall} />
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
  const minutes = Math.max(0, Math.round((Date.parse(expiry) - backendNow().getTime()) / 60_000))
  return `expires in ${minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h`}`
}

const LONGEST_CODE = 12
const SHORTEST_CODE = 4

function VoucherCode({ orders, onFound }: { orders: HeldOrder[]; onFound: (order: HeldOrder) => void }) {
  const [text, setText] = useState('')
  function load() {
    const code = readVoucherCode(text)?.code ?? text.trim()
    if (code.length < SHORTEST_CODE) return showProblem('Enter a voucher code')
    const voucher = orders.find((order) => voucherCodeOf(order) === code)
    if (!voucher) return showProblem(NO_SUCH_VOUCHER)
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
        className="h-control-lg font-mono text-lg"
        value={text}
        // A scanner types all that the QR code says.
        onValueChange={(typed) =>
          setText(isVoucherCode(typed) || typed === '{' ? typed : typed.toUpperCase().slice(0, LONGEST_CODE))
        }
      />
      <Button type="submit" size="lg">
        Load
      </Button>
    </form>
  )
}
