import { Banknote, CalendarClock, CreditCard, Trash2 } from 'lucide-react'
import { memo, type ReactNode, useState } from 'react'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/layers/Popover'
import { callbackOf, MORE_ACTIONS, ORDER_ACTIONS, type OrderActionCallbacks, offered } from './orderButtons'

export interface OrderActionsBarProps extends OrderActionCallbacks {
  canPay: boolean
  isPending: boolean
  hasItems: boolean
  isDineIn: boolean
  /** The kitchen wouldn't know for whom it cooks. */
  needsTable: boolean
  openTabCount?: number
  /** Of the web shop, still waiting for a till. */
  onlineOrdersCount?: number
  onPayCash: () => void
  onPayCard: () => void
  onClear: () => void
  /** Stands between what can be done with the order and the way to pay. The same element each time. */
  abovePayment?: ReactNode
}

/** What isn't there while a hand-held till shows its goods. Then only the way to pay stays of the order. */
export const IN_ORDER = 'max-sm:in-data-[shows=goods]:hidden'

const SMALL = 'h-11 flex-1 px-1 text-[0.9375rem]'

const PAY = 'h-18 flex-1 text-2xl [&_svg]:size-6'

/** The foot of the order: payment at the very bottom, where it stays whatever comes above it. */
export function OrderActionsBar({
  canPay,
  isPending,
  hasItems,
  isDineIn,
  needsTable,
  openTabCount = 0,
  onlineOrdersCount = 0,
  abovePayment,
  ...callbacks
}: OrderActionsBarProps) {
  const { onPayCash, onPayCard, onClear } = callbacks
  const rows = ORDER_ACTIONS.map((row) => offered(row, callbacks, isDineIn))
  const cannotPay = !canPay || isPending
  const sendTitle = !hasItems
    ? 'Add items to the cart first'
    : needsTable
      ? 'Select a table first (dine-in only)'
      : 'Send order to kitchen / KDS'
  return (
    <div className="grid gap-1 flat:contents">
      {rows.map((row, at) => {
        const isLast = at === rows.length - 1
        if (row.length === 0 && !isLast) return null
        return (
          <div key={ORDER_ACTIONS[at]![0].name} className={`flex gap-1 ${IN_ORDER}`}>
            {row.map((action) => (
              <Button
                key={action.name}
                variant="outline"
                className={SMALL}
                disabled={action.needsItems && !hasItems}
                title={action.name === 'onSend' ? sendTitle : undefined}
                onClick={callbackOf(action, callbacks)}
              >
                {action.label}
                {action.name === 'onTabs' && openTabCount > 0 && (
                  <span className="text-muted-foreground tabular-nums">{openTabCount}</span>
                )}
              </Button>
            ))}
            {isLast && <MoreMenu {...callbacks} onlineOrdersCount={onlineOrdersCount} />}
            {isLast && (
              <Button
                variant="outline"
                aria-label="Clear order"
                // Its place stays free, so that the buttons beside it never move.
                className={`h-11 flex-1 px-1 ${hasItems ? '' : 'invisible'}`}
                onClick={onClear}
              >
                <Trash2 className="size-5!" />
              </Button>
            )}
          </div>
        )
      })}
      {abovePayment}
      {/* One bar: two ways to do the same. */}
      <div className="flex gap-px flat:sticky flat:-bottom-2 flat:z-1 flat:bg-card flat:pb-2">
        <Button className={`${PAY} rounded-r-none`} disabled={cannotPay} onClick={onPayCash}>
          <Banknote aria-hidden />
          Cash
        </Button>
        <Button className={`${PAY} rounded-l-none`} disabled={cannotPay} onClick={onPayCard}>
          <CreditCard aria-hidden />
          Card
        </Button>
      </div>
    </div>
  )
}

/** Drawn only for other callbacks, and not with every line. */
const MoreMenu = memo(function MoreMenu({
  onlineOrdersCount,
  ...callbacks
}: OrderActionCallbacks & { onlineOrdersCount: number }) {
  const [open, setOpen] = useState(false)
  const sections = MORE_ACTIONS.map(({ title, actions }) => ({ title, actions: offered(actions, callbacks) }))
  const { onHistoricalDayCapture } = callbacks
  if (!onHistoricalDayCapture && sections.every(({ actions }) => actions.length === 0)) return null
  return (
    // Modal, so that messages stand in the header: below it they would cover the first buttons.
    <Popover modal open={open} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <Button variant="outline" className={SMALL}>
          More
        </Button>
      </PopoverTrigger>
      <PopoverContent align="end" side="top" className="grid w-[33rem] gap-4 p-3 low:w-[44rem] low:gap-2">
        {sections.map(
          ({ title, actions }) =>
            actions.length > 0 && (
              <section key={title} aria-label={title} className="grid gap-2 low:gap-1">
                <h3 className="text-muted-foreground text-sm">{title}</h3>
                <div className="grid grid-cols-2 gap-2 sm:grid-cols-3 sm:low:grid-cols-5">
                  {actions.map((action) => (
                    <Button
                      key={action.name}
                      variant="outline"
                      className="h-16 justify-start whitespace-normal px-4 text-left low:h-12 low:px-2 low:leading-4"
                      onClick={() => {
                        setOpen(false)
                        callbackOf(action, callbacks)?.()
                      }}
                    >
                      {action.icon && <action.icon aria-hidden className="size-5!" />}
                      {action.label}
                      {action.name === 'onOnlineOrders' && onlineOrdersCount > 0 && (
                        <Badge variant="destructive" className="ml-auto tabular-nums">
                          {onlineOrdersCount}
                        </Badge>
                      )}
                    </Button>
                  ))}
                </div>
              </section>
            ),
        )}
        {onHistoricalDayCapture && (
          <div className="border-t pt-3 low:pt-2">
            <Button
              variant="outline"
              className="w-full text-destructive"
              onClick={() => {
                setOpen(false)
                onHistoricalDayCapture()
              }}
            >
              <CalendarClock aria-hidden />
              Historical Day Capture
            </Button>
          </div>
        )}
      </PopoverContent>
    </Popover>
  )
})
