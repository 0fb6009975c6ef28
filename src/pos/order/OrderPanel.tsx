import { memo, useState } from 'react'
import { useCompanyOption } from '@/device/options/useCompanyOptions'
import type { CartLine } from '@/sale/cart/cartLine'
import type { SaleTotals } from '@/sale/cart/totals'
import type { SplitSale } from '@/sale/splitSale'
import { Button } from '@/ui/Button'
import { BarcodeScanInput, type LastScannedItem } from '@/ui/fields/BarcodeScanInput'
import { Badge } from '@/ui/figures/Badge'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { KitchenTab } from '../kitchen/KitchenTab'
import { IN_ORDER, OrderActionsBar, type OrderActionsBarProps } from './OrderActionsBar'
import { OrderLinesList, type OrderLinesListProps } from './OrderLinesList'
import { OrderTotalsBlock } from './OrderTotalsBlock'
import { type OrderType, OrderTypeSelect } from './OrderTypeSelect'
import { PatronBlock, type PatronBlockProps, PermissionBadges } from './PatronBlock'

interface OrderPanelProps
  extends PatronBlockProps,
    Omit<OrderActionsBarProps, 'hasItems' | 'isDineIn' | 'needsTable'> {
  cart: CartLine[]
  totals: SaleTotals
  split: SplitSale | null | undefined
  onUpdateQuantity: (index: number, quantity: number) => void
  onRemove: (index: number) => void
  onRetypeQuantity: OrderLinesListProps['onRetypeQuantity']
  onRemoveDiscount: () => void
  onUnlockLine: NonNullable<OrderLinesListProps['onUnlock']>
  orderType: OrderType
  onOrderTypeChange: (orderType: OrderType) => void
  selectedTableNumber?: string | null
  onBarcodeScan: (code: string) => void
  /** What has come in by app and web, and how much of it nobody has looked at. */
  externalOrdersCount: number
  externalPendingCount: number
  onOpenExternalOrders: () => void
}

/** The order being built. It holds none of it: what the cashier does here goes back to the till. */
export function OrderPanel(props: OrderPanelProps) {
  const {
    cart,
    totals,
    onUpdateQuantity,
    onRemove,
    onRetypeQuantity,
    onUnlockLine,
    onBarcodeScan,
    externalOrdersCount,
    externalPendingCount,
    onOpenExternalOrders,
    ...order
  } = props
  const { orderType, onOrderTypeChange, selectedTableNumber } = order
  const hasTables = useCompanyOption('pos.tables')
  const hasKitchen = useCompanyOption('pos.send_to_kitchen')
  const [chosenTab, setTab] = useState('invoice')
  const tab = chosenTab === 'kitchen' && !hasKitchen ? 'invoice' : chosenTab
  const [lastCode, setLastCode] = useState<string | null>(null)
  const isDineIn = orderType === 'dine-in'

  return (
    <aside
      aria-label="Order"
      className="tillora-order-panel isolate flex h-full w-80 shrink-0 flex-col gap-1 border-l bg-card p-2 text-card-foreground max-sm:w-full max-sm:in-data-[shows=goods]:h-auto max-sm:border-t max-sm:border-l-0 flat:relative flat:overflow-y-auto flat:overscroll-contain flat:scroll-pb-42 lg:w-96"
    >
      {/* A small screen has no room for lines below all this: there it scrolls away with them. */}
      <div
        className={`tight:relative flex min-h-0 flex-1 flex-col gap-1 tight:overflow-y-auto tight:overflow-x-hidden tight:overscroll-contain tight:*:shrink-0 flat:flex-none flat:overflow-visible ${IN_ORDER}`}
      >
        <div className="flex flex-wrap items-start gap-1.5">
          <OrderTypeSelect orderType={orderType} onOrderTypeChange={onOrderTypeChange} />
          {hasTables && isDineIn && selectedTableNumber && (
            <Badge variant="secondary" className="h-control rounded-md bg-key px-2.5 text-control">
              Table {selectedTableNumber}
            </Badge>
          )}
          <PatronBlock
            // No more than it shows: it would be drawn with every line.
            selectedPatron={order.selectedPatron}
            patronAccount={order.patronAccount}
            priceLevelName={order.priceLevelName}
            canLookupPatron={order.canLookupPatron}
            canApplyPriceLevel={order.canApplyPriceLevel}
            onPatronLookup={order.onPatronLookup}
            onClearPatron={order.onClearPatron}
          />
        </div>
        <PermissionBadges
          canLookupPatron={order.canLookupPatron}
          canApplyPriceLevel={order.canApplyPriceLevel}
        />
        <Tabs value={tab} onValueChange={setTab} className="min-h-0 flex-1 gap-1 tight:flex-none">
          <OrderTabs
            hasKitchen={hasKitchen}
            count={externalOrdersCount}
            pending={externalPendingCount}
            onOpen={onOpenExternalOrders}
          />
          <TabsContent value={tab} className="flex min-h-0 flex-1 flex-col gap-1">
            {tab === 'scan' && (
              <BarcodeScanInput
                lastScanned={lastCode === null ? null : scannedLine(cart, lastCode)}
                onScan={(code) => {
                  setLastCode(code)
                  onBarcodeScan(code)
                }}
              />
            )}
            {tab === 'kitchen' ? (
              <KitchenTab cart={cart} />
            ) : (
              <OrderLinesList
                {...{ cart, onUpdateQuantity, onRemove, onRetypeQuantity }}
                onUnlock={onUnlockLine}
              />
            )}
          </TabsContent>
        </Tabs>
      </div>
      {/* On the lowest all else scrolls between it and the way to pay. */}
      <div className={`flat:sticky flat:bottom-18 flat:z-1 flat:bg-card ${IN_ORDER}`}>
        <OrderTotalsBlock totals={totals} split={props.split} onRemoveDiscount={props.onRemoveDiscount} />
      </div>
      {cart.some(({ sourceLock }) => sourceLock === 'woocommerce') && (
        <p className={`flex items-center gap-2 text-sm leading-4 ${IN_ORDER}`}>
          <Badge variant="info">ONLINE ORDER</Badge>
          Lines locked — edit qty/remove needs manager override
        </p>
      )}
      <OrderActionsBar
        {...order}
        hasItems={cart.length > 0}
        isDineIn={isDineIn}
        needsTable={hasTables && isDineIn && !selectedTableNumber}
      />
    </aside>
  )
}

const TAB =
  'h-11! flex-1 rounded-none px-1 border-transparent border-b-2 data-[state=active]:border-foreground data-[state=active]:bg-transparent data-[state=active]:shadow-none dark:data-[state=active]:bg-transparent dark:data-[state=active]:text-card-foreground'

interface TabsProps {
  hasKitchen: boolean
  count: number
  pending: number
  onOpen: () => void
}

/** By itself, so that it isn't drawn with every line. */
const OrderTabs = memo(function OrderTabs({ hasKitchen, count, pending, onOpen }: TabsProps) {
  return (
    <TabsList className="w-full flex-nowrap gap-0 rounded-none bg-transparent p-0 shadow-[inset_0_-1px_var(--border-base)]">
      <TabsTrigger value="invoice" className={TAB}>
        Invoice
      </TabsTrigger>
      {hasKitchen && (
        <TabsTrigger value="kitchen" className={TAB}>
          Kitchen
        </TabsTrigger>
      )}
      <TabsTrigger value="scan" className={TAB}>
        Scan
      </TabsTrigger>
      <Button
        variant="ghost"
        className="h-11 flex-1 px-1 text-muted-foreground"
        aria-label={`App and web orders${pending > 0 ? `, ${pending} new` : ''}`}
        onClick={onOpen}
      >
        Orders
        {pending > 0 ? (
          <Badge variant="destructive" className="tabular-nums">
            {pending}
          </Badge>
        ) : (
          count > 0 && <span className="text-sm tabular-nums">{count}</span>
        )}
      </Button>
    </TabsList>
  )
})

/** A pack or a variant may be found by a code that its line doesn't carry: then it is the newest line. */
function scannedLine(cart: CartLine[], code: string): LastScannedItem | null {
  return cart.findLast(({ barcode }) => barcode === code) ?? cart.at(-1) ?? null
}
