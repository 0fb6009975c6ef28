/*
 * Draws the order panel from the till and hands it every action that it offers. Cart and totals
 * come through useTillCart, the other facts of the sale through useTillState. Some actions change
 * the cart or the sale at once, others only ask the till for a dialog, which is mounted elsewhere.
 * An action that is undefined is one that this till does not offer.
 */
import { useMemo } from 'react'
import { useCompanyOption } from '@/backoffice/options/useCompanyOptions'
import { useTrackingModes } from '../cart/trackedLines'
import { requestPayment } from '../completion/requestPayment'
import { OrderPanel } from '../order/OrderPanel'
import { addByBarcode } from '../quick/addByBarcode'
import { requestDrawerOpen } from '../quick/cashDrawer'
import { printProformaBill } from '../quick/proformaBill'
import { clearPatron, requestClearSale } from './saleOperations'
import { hasTillPermission } from './tillRights'
import { useTill, useTillCart, useTillState } from './useTill'

/** The right of the till: the order, and what can be done with it. */
export function OrderSide() {
  const till = useTill()
  const { cart, totals, updateQuantity, removeFromCart } = useTillCart()
  const sale = useTillState(({ sale }) => sale)
  const modes = useTrackingModes(cart)
  const actions = useOrderActions()
  // The hook stands first because it has to run in every render: behind the permission check, &&
  // could skip it and upset React's order of hooks.
  const mayPrintBill = useCompanyOption('pos.print_bill') && hasTillPermission(till, 'print_bill')
  // Cash and card share this one function, so requestPayment is not told which button was pressed.
  const pay = () => requestPayment(till, modes)
  return (
    <OrderPanel
      {...actions}
      onPrintBill={mayPrintBill ? () => void printProformaBill(till) : undefined}
      cart={cart}
      totals={totals}
      onUpdateQuantity={updateQuantity}
      onRemove={removeFromCart}
      onPayCash={pay}
      onPayCard={pay}
      canPay={cart.length > 0}
      isPending={false}
      orderType={sale.orderType}
      selectedTableNumber={sale.selectedTable?.table_number}
      selectedPatron={sale.selectedPatron}
      patronAccount={sale.patronAccount}
      priceLevelName={sale.priceLevel?.name}
      canLookupPatron={hasTillPermission(till, 'do_loyalty_check')}
      canApplyPriceLevel={hasTillPermission(till, 'apply_price_level')}
    />
  )
}

function useOrderActions() {
  const till = useTill()
  return useMemo(() => {
    return {
      onClear: () => requestClearSale(till),
      onUnlockLine: (index: number) =>
        till.cart.setCart((lines) =>
          lines.map((line, at) =>
            at === index ? { ...line, sourceLock: undefined, wooOrderId: undefined } : line,
          ),
        ),
      onOrderTypeChange: (orderType: 'takeaway' | 'dine-in' | 'delivery') =>
        till.change('sale', { orderType }),
      onBarcodeScan: (code: string) => void addByBarcode(till, code),
      onHoldOrder: () => void till.ask('heldOrders'),
      onOpenDrawer: () => void requestDrawerOpen(till, 'pos_payment_bar_more'),
      onPatronLookup: () => void till.ask('patronLookup'),
      onClearPatron: () => clearPatron(till),
      onHistoricalDayCapture: () => void till.ask('pastDay'),
      onDiscount: hasTillPermission(till, 'discount_invoice') ? () => void till.ask('discount') : undefined,
    }
  }, [till])
}
