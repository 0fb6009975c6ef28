/*
 * Brings the cart, the sale and the cashier's rights together and passes them to the order panel.
 * Figures are read anew at each drawing, while the handlers are built once and kept, so that
 * ringing up a line doesn't give the panel new functions. Most handlers only start an operation or
 * open a dialog on the till. Payment also needs the tracking modes of the present lines, which
 * reach it through a ref.
 */
import { useLayoutEffect, useMemo, useRef } from 'react'
import { useCompanyOption } from '@/device/options/useCompanyOptions'
import type { Approver } from '@/device/staff/managerOverride'
import type { CartLine } from '@/sale/cart/cartLine'
import { shiftActions } from '../../cash-up/shiftActions'
import { requestPayment } from '../../completion/requestPayment'
import { useExternalOrderCounts } from '../../external-orders/useExternalOrders'
import { useTableButtons } from '../../floor/useTableButtons'
import { useKitchenButtons } from '../../kitchen/useKitchenButtons'
import { type TrackingModes, useTrackingModes } from '../../lines/trackedLines'
import { OrderPanel } from '../../order/OrderPanel'
import { addByBarcode } from '../../quick/addByBarcode'
import { requestDrawerOpen } from '../../quick/cashDrawer'
import { printProformaBill } from '../../quick/proformaBill'
import { openSalesReports } from '../../reports/openReports'
import { useSplitButton } from '../../split-bill/useSplitButton'
import { hasTillPermission, mayReadReports } from '../tillRights'
import { useTill, useTillCart, useTillState } from '../useTill'
import { changeQuantity, retypeQuantity } from './changeLines'
import { GoodsOrOrder } from './GoodsOrOrder'
import {
  chooseOrderType,
  clearPatron,
  removeCartDiscount,
  requestClearSale,
  unlockLine,
} from './saleOperations'

/** Always the same element, so that it isn't drawn with every line. */
const GOODS_OR_ORDER = <GoodsOrOrder />

/** The right of the till: the order, and what can be done with it. */
export function OrderSide() {
  const till = useTill()
  const { cart, totals } = useTillCart()
  const sale = useTillState(({ sale }) => sale)
  const modes = useTrackingModes(cart)
  // The hook has to stay on the left of the &&. On the right it would be skipped whenever the
  // permission is missing, and React needs the same hooks in the same order at each drawing.
  const mayPrintBill = useCompanyOption('pos.print_bill') && hasTillPermission(till, 'print_bill')
  const actions = useOrderActions(modes, mayPrintBill)
  const kitchenButtons = useKitchenButtons()
  const splitButton = useSplitButton(modes)
  const outside = useExternalOrderCounts(useTillState(({ place }) => place.session?.branch_id))
  const tableButtons = useTableButtons()
  // Later props win over earlier ones. The button sets may replace a handler of the same name from
  // the actions, and the props written out below the spreads replace both.
  return (
    <OrderPanel
      {...actions}
      {...tableButtons}
      {...kitchenButtons}
      {...splitButton}
      cart={cart}
      totals={totals}
      abovePayment={GOODS_OR_ORDER}
      externalOrdersCount={outside.count}
      externalPendingCount={outside.pendingCount}
      onlineOrdersCount={outside.wooCount}
      canPay={cart.length > 0}
      isPending={false}
      orderType={sale.orderType}
      split={sale.split}
      selectedTableNumber={sale.selectedTable?.table_number}
      selectedPatron={sale.selectedPatron}
      patronAccount={sale.patronAccount}
      priceLevelName={sale.priceLevel?.name}
      canLookupPatron={hasTillPermission(till, 'do_loyalty_check')}
      canApplyPriceLevel={hasTillPermission(till, 'apply_price_level')}
    />
  )
}

/** The same functions for each line that is rung up, so that most of the panel isn't drawn with it. */
function useOrderActions(modes: TrackingModes, mayPrintBill: boolean) {
  const till = useTill()
  // Keeps the modes out of the dependencies of the memo below. They are worked out from the cart,
  // and as a dependency they could renew the whole set of handlers with a line.
  const latestModes = useRef(modes)
  // Runs after each drawing, before the browser paints. Whoever presses a pay button then gets the
  // modes that belong to the order he sees.
  useLayoutEffect(() => {
    latestModes.current = modes
  })
  // A handler left undefined says that the action isn't offered. Whether bills may be printed is a
  // dependency, because onPrintBill comes and goes with it.
  return useMemo(() => {
    // Reads the ref at the press and not when the memo is built. Otherwise payment would go on
    // using the modes of the first cart. Cash and card share this function, so the request doesn't
    // say which was pressed.
    const pay = () => requestPayment(till, latestModes.current)
    return {
      onPayCash: pay,
      onPayCard: pay,
      onPrintBill: mayPrintBill ? () => void printProformaBill(till) : undefined,
      onClear: () => requestClearSale(till),
      onRetypeQuantity: (line: CartLine) => void retypeQuantity(till, line),
      onRemoveDiscount: () => removeCartDiscount(till),
      onUpdateQuantity: (index: number, quantity: number) => changeQuantity(till, index, quantity),
      // Removal is a change to quantity 0 and takes the same way as any other change, so there is
      // one place to alter for both. The index is the line's position in the cart.
      onRemove: (index: number) => changeQuantity(till, index, 0),
      onUnlockLine: (index: number, manager: Approver) => unlockLine(till, index, manager),
      onOrderTypeChange: (orderType: 'takeaway' | 'dine-in' | 'delivery') => chooseOrderType(till, orderType),
      onBarcodeScan: (code: string) => void addByBarcode(till, code),
      onOpenExternalOrders: () => void till.ask('externalOrders'),
      onOnlineOrders: () => void till.ask('onlineOrders'),
      onHoldOrder: () => void till.ask('heldOrders'),
      onOpenDrawer: () => void requestDrawerOpen(till, 'pos_payment_bar_more'),
      onReprint: hasTillPermission(till, 'reprint_slip') ? () => void till.ask('reprint') : undefined,
      onRecall: () => void till.ask('recallDocuments'),
      onRecallQuote: () => void till.ask('recallQuote'),
      ...shiftActions(till),
      onPatronLookup: () => void till.ask('patronLookup'),
      onClearPatron: () => clearPatron(till),
      onPayFromDrawer: till.read().place.session?.terminal_id
        ? () => void till.ask('payFromDrawer')
        : undefined,
      onReports: mayReadReports(till) ? () => void openSalesReports(till) : undefined,
      // Offered without a check here, unlike refund and discount below, which are left undefined
      // when the right is missing.
      onHistoricalDayCapture: () => void till.ask('pastDay'),
      onRefund: hasTillPermission(till, 'return_item') ? () => void till.ask('refund') : undefined,
      onDiscount: hasTillPermission(till, 'discount_invoice') ? () => void till.ask('discount') : undefined,
    }
  }, [till, mayPrintBill])
}
