/*
 * Gathers the dialogs that can open over a sale and ties each to the till. They are all mounted
 * together, and the till's dialog state, read through useTillDialog, tells which one is open. The
 * small components here take what their dialog needs from that state and send its answer to an
 * action on the same till. Less central dialogs are imported dynamically and wrapped in OnDemand
 * under the names they answer to.
 */
import { goodsBeforeDiscount } from '@/sale/cart/totals'
import { onDemand } from '@/shared/onDemand'
import { OutsideOrders } from '../../external-orders/OutsideOrders'
import { HeldOrdersDialog } from '../../held/HeldOrdersDialog'
import { holdCurrentOrder, recallOrder, removeHeldOrder } from '../../held/heldOrderActions'
import { CourseFiring } from '../../kitchen/CourseFiring'
import { QuantityDialog } from '../../lines/QuantityDialog'
import { PatronLookupDialog } from '../../patrons/PatronLookupDialog'
import { selectPatronWithPriceLevel } from '../../patrons/selectPatron'
import { DiscountDialog } from '../../payment/DiscountDialog'
import { SplitBill } from '../../split-bill/SplitBill'
import { OnDemand } from '../OnDemand'
import { ClearSaleQuestion, RefreshQuestion } from '../questions'
import { TerminalDialogs } from '../TerminalDialogs'
import { useTill, useTillCart, useTillDialog, useTillState } from '../useTill'
import { Payment } from './Payment'
import { SerialPicking } from './SerialPicking'
import { applyCartDiscount } from './saleOperations'

/**
 * The import stands inside a function, so the module is not loaded along with this one but when
 * onDemand calls it. One module may serve several dialogs, as this one does for floorPlan,
 * openTabs and transferTable below.
 */
const TableDialogs = onDemand(() => import('../../floor/TableDialogs'))
const VoucherRedemption = onDemand(() => import('../../vouchers/VoucherRedemption'))
const RefundDialog = onDemand(() => import('../../refunds/RefundDialog'))
const VoidSaleDialog = onDemand(() => import('../../refunds/VoidSaleDialog'))
const PayFromDrawerDialog = onDemand(() => import('../../payouts/PayFromDrawerDialog'))

/** The dialogs around the sale on the screen. */
export function SaleDialogs() {
  return (
    <>
      <Payment />
      <Discount />
      <HeldOrders />
      <CourseFiring />
      <SplitBill />
      <Quantity />
      <PatronLookup />
      <SerialPicking />
      <ClearSaleQuestion />
      <RefreshQuestion />
      <OnDemand names={['redeemVoucher']}>
        <VoucherRedemption />
      </OnDemand>
      <OnDemand names={['floorPlan', 'openTabs', 'transferTable']}>
        <TableDialogs />
      </OnDemand>
      <OnDemand names={['refund']}>
        <RefundDialog />
      </OnDemand>
      <OnDemand names={['voidSale']}>
        <VoidSaleDialog />
      </OnDemand>
      <OnDemand names={['payFromDrawer']}>
        <PayFromDrawerDialog />
      </OnDemand>
      <TerminalDialogs />
      <OutsideOrders />
    </>
  )
}

function Discount() {
  const till = useTill()
  const { open, onOpenChange } = useTillDialog('discount')
  const { cart } = useTillCart(open)
  // Only the amount and the reason reach the sale. The kind of discount and the value typed are
  // dropped here, so applyCartDiscount works with a sum already reckoned.
  return (
    <DiscountDialog
      open={open}
      onOpenChange={onOpenChange}
      subtotal={goodsBeforeDiscount(cart)}
      onApply={(amount, _type, _value, reason) => void applyCartDiscount(till, amount, reason)}
    />
  )
}

function HeldOrders() {
  const till = useTill()
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  const { open, onOpenChange } = useTillDialog('heldOrders')
  const { cart } = useTillCart(open)
  // Held orders belong to a branch, so without one there is no dialog at all. The return must stay
  // below the hooks, because React needs them called in the same order on every render.
  if (!branchId) return null
  return (
    <HeldOrdersDialog
      open={open}
      onOpenChange={onOpenChange}
      branchId={branchId}
      currentCart={cart}
      onHoldCurrent={(label) => holdCurrentOrder(till, label)}
      onRecall={(order) => recallOrder(till, order)}
      onRemove={(order) => removeHeldOrder(till, order)}
    />
  )
}

function Quantity() {
  const { open, onOpenChange, input, answer } = useTillDialog('quantity')
  // The input comes with the question and describes the goods, so there is nothing to show before
  // one is asked. It is spread first, which lets open, onOpenChange and onEnter win over fields of
  // the same name.
  if (!input) return null
  return <QuantityDialog {...input} open={open} onOpenChange={onOpenChange} onEnter={answer} />
}

function PatronLookup() {
  const till = useTill()
  const tenantId = useTillState(({ place }) => place.session?.customer_id)
  const { open, onOpenChange } = useTillDialog('patronLookup')
  return (
    <PatronLookupDialog
      open={open}
      onOpenChange={onOpenChange}
      tenantId={tenantId ?? ''}
      onPatronSelect={(patron) => void selectPatronWithPriceLevel(till, patron)}
    />
  )
}
