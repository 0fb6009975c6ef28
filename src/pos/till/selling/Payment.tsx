/*
 * Joins the payment dialog to the sale on the till: works out what is due now and which ways to
 * pay are open, and passes the dialog's answers on. The sum comes from the cart totals and the
 * split, with the voucher and what was paid in the web shop counted against it. Completing goes to
 * submitPayment, while the chosen tender and the end of a split are written back to the till's
 * state.
 */
import { useQuery } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import type { ChargedTender } from '@/sale/cart/cart'
import { paidBack } from '@/sale/payingBack'
import { dueNow, mayCharge } from '@/sale/splitSale'
import { amountLeft, paidInWebShop } from '@/sale/tender'
import { submitPayment } from '../../completion/submitPayment'
import { useCartWarning } from '../../external-orders/useExternalOrders'
import { PaymentDialog } from '../../payment/PaymentDialog'
import { removeVoucher } from '../../vouchers/redeemVoucher'
import { useTill, useTillCart, useTillDialog, useTillState } from '../useTill'

export function Payment() {
  const till = useTill()
  const { open, onOpenChange } = useTillDialog('payment')
  const { cart, totals, chargedTender, voucher } = useTillCart(open)
  const patronAccount = useTillState(({ sale }) => sale.patronAccount)
  const patronWallet = useTillState(({ sale }) => sale.patronWallet)
  // Null while the bill is whole. With one of three parts paid, the dialog is told that it stands
  // at bill 2 of 3.
  const split = useTillState(({ sale }) => sale.split)
  // What a voucher leaves over is paid in the hand.
  const mayPayBy = (tender: ChargedTender) => !voucher && (!split || mayCharge(split, tender))
  const online = paidInWebShop(cart)
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  const warning = useCartWarning(branchId, cart)
  // Below zero, money goes back to the customer: at -30 the dialog gets paidBack(cart, 30). At
  // exactly 0 no voucher can be redeemed, as nothing is left for it to pay.
  const total = amountLeft(dueNow(totals, split), (voucher?.amount ?? 0) + online)
  return (
    <PaymentDialog
      open={open}
      onOpenChange={(next) => {
        onOpenChange(next)
        // With nothing paid, the next press of Cash is for all of it.
        if (!next && !till.cart.readCart().chargedTender) till.change('sale', { split: null })
      }}
      bill={split && { number: split.paid.length + 1, of: split.amounts.length }}
      total={total}
      paidBack={total < 0 ? paidBack(cart, -total) : null}
      voucher={voucher}
      paidOnline={online}
      warning={warning}
      onVoucherOff={() => void removeVoucher(till)}
      onVoucherRedeem={
        split || chargedTender || total === 0
          ? undefined
          : () => {
              till.close('payment')
              void till.ask('redeemVoucher')
            }
      }
      onComplete={(choice) => submitPayment(till, choice)}
      onTender={(tender) => till.change('screen', { tender })}
      patronAccount={mayPayBy('account') ? patronAccount : null}
      patronWallet={mayPayBy('wallet') ? patronWallet : null}
      chargedTender={chargedTender}
      zapperEnabled={useTender('zapper_config')}
      yocoEnabled={useTender('yoco_config')}
    />
  )
}

/** Whether the company takes payments this way. */
function useTender(table: 'zapper_config' | 'yoco_config'): boolean {
  const session = useTillState(({ place }) => place.session)
  const { customer_id: tenantId, branch_id: branchId } = session ?? {}
  const { data } = useQuery({
    queryKey: [table.replace('_', '-'), tenantId],
    // Both non-null assertions lean on enabled below, which holds the query back until tenant and
    // branch are known.
    queryFn: () =>
      selectWithProxyFallback(table, branchId!, () =>
        backendClient.from(table).select('*').eq('tenant_id', tenantId!).eq('is_active', true).limit(1),
      ),
    enabled: Boolean(tenantId && branchId),
    staleTime: Number.POSITIVE_INFINITY,
  })
  // Undefined data counts as no rows, so the tender stays off while the query loads, when it fails
  // without data, or when no active row exists.
  return (data?.length ?? 0) > 0
}
