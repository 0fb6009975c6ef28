/*
 * Takes one guest after another through a visit, from the opening screen over order type and menu
 * to the checkout, and from there to card payment or a voucher. Cart, guest and stage are held
 * here, and the screens report back only through callbacks, so going back a step loses nothing.
 * All ways to end a visit, be it cancelling, finishing or idling, run through `reset`, which puts
 * everything back for the next guest.
 */
import { useCallback, useRef, useState } from 'react'
import { sellerVatPercent } from '@/printing/receiptBusiness'
import { useCart } from '@/sale/cart/useCart'
import { newId } from '@/shared/ids'
import { getThumbUrl } from '@/terminal/catalogue/productImageCache'
import { useCatalogueNews } from '@/terminal/catalogue/useCatalogueRows'
import { usePOSSession } from '@/terminal/session/usePOSSession'
import { KioskAttractScreen } from './KioskAttractScreen'
import { KioskCardPayment } from './KioskCardPayment'
import { KioskCheckoutScreen } from './KioskCheckoutScreen'
import { KioskCounterVoucher } from './KioskCounterVoucher'
import { KioskMenuScreen } from './KioskMenuScreen'
import { KioskOrderTypeScreen } from './KioskOrderTypeScreen'
import { type KioskGuest, voucherDesk } from './kioskOrder'
import { StillThere } from './StillThere'
import { useIdleReset } from './useIdleReset'
import { useKioskScreen } from './useKioskScreen'
import { voucherPrinter } from './voucherSlip'

/**
 * Exactly one stage is on the screen at a time. Leaving 'card' leads back to 'checkout', leaving
 * 'cash-slip' back to 'menu', where the goods can be changed.
 */
type KioskStage = 'attract' | 'type' | 'menu' | 'checkout' | 'card' | 'cash-slip'

/**
 * The state between two guests, and the ground each new one is built on.
 */
const NOBODY: KioskGuest = { orderType: 'takeaway', member: null, name: '' }

/** A guest finds goods by their pictures, and what he can't have any more must not stand there. */
const NOBODY_SERVED = { isServing: () => false, subscribe: () => () => {} }

/** Guests order here by themselves. Nothing of an order is kept on the device, and nothing of one guest for the next. */
export function KioskPage() {
  useKioskScreen()
  const { session, branchData, customerBranding, receiptTemplate, receiptPrinters } = usePOSSession()
  useCatalogueNews(session?.branch_id, NOBODY_SERVED)
  const vatRate = sellerVatPercent({
    template: receiptTemplate,
    branch: branchData,
    company: customerBranding,
  })
  // Lives here and not in the menu, so the goods outlast the change from menu to checkout and
  // back.
  const cart = useCart({ vatRate })
  const [stage, setStage] = useState<KioskStage>('attract')
  const [guest, setGuest] = useState(NOBODY)
  /** What the screen shows must not vanish: an order is on its way, or its code is being read. */
  const [isHeld, setHeld] = useState(false)
  // Kept in a ref so that one guest has the same function in every render: the voucher screen
  // sends the order again whenever it gets another. The call runs on each render, but only its
  // first result is kept.
  const orderVoucher = useRef(voucherDesk(newId))

  // Taken out of the cart, so that `reset` depends on this function alone and not on a cart object
  // that may change with each line.
  const { clearCart } = cart
  // Must stay steady, as the voucher screen starts its closing time over whenever onClose changes.
  const reset = useCallback(() => {
    clearCart()
    setGuest(NOBODY)
    setHeld(false)
    setStage('attract')
    // The next guest's voucher starts from a desk of its own, not from the one that served this
    // order.
    orderVoucher.current = voucherDesk(newId)
  }, [clearCart])
  // Null is passed where no reset is wanted: on the opening screen there is nothing to clear, and
  // a held screen ends itself.
  const isAsking = useIdleReset(stage === 'attract' || isHeld ? null : stage, reset)

  // All hooks stand above this return, as React needs the same ones in the same order on each
  // render. Below it the branch and its id are known.
  if (!session?.branch_id || !branchData) {
    return (
      <main className="grid min-h-dvh place-items-center text-muted-foreground text-xl">Loading kiosk…</main>
    )
  }
  // A customer id that is not there becomes null, which is what the menu's props expect.
  const place = { branchId: session.branch_id, tenantId: session.customer_id ?? null }
  // Joined with || and not ??, so an empty name is passed over as well, down to 'Self-Service'.
  const business = {
    name: customerBranding?.business_display_name || customerBranding?.name || 'Self-Service',
    logo: getThumbUrl(customerBranding?.logo_url),
  }
  // Either mark is enough to offer card payment at the checkout. The payment screen itself is told
  // only about the sandbox.
  const isTrial = Boolean(branchData.is_demo || branchData.is_sandbox)
  // The checkout learns only whether there is one, while the voucher screen gets the printer
  // itself.
  const printer = voucherPrinter(receiptPrinters, session.terminal_id)

  return (
    <div className="h-dvh select-none overflow-hidden bg-card text-card-foreground">
      {stage === 'attract' && <KioskAttractScreen business={business} onStart={() => setStage('type')} />}
      {stage === 'type' && (
        <KioskOrderTypeScreen
          business={business}
          branchId={place.branchId}
          onBack={reset}
          onPick={(orderType, member) => {
            // The name starts out empty and is filled in at the checkout, where only the name is
            // replaced and type and member stay.
            setGuest({ ...NOBODY, orderType, member })
            setStage('menu')
          }}
        />
      )}
      {stage === 'menu' && (
        <KioskMenuScreen
          {...place}
          business={business}
          guest={guest}
          cart={cart}
          onCancel={reset}
          onCheckout={() => setStage('checkout')}
        />
      )}
      {stage === 'checkout' && (
        <KioskCheckoutScreen
          business={business}
          cart={cart}
          guest={guest}
          onNameChange={(name) => setGuest({ ...guest, name })}
          hasPrinter={printer !== undefined}
          // No card machine stands here: who may try it out says himself that he has paid.
          takesCards={isTrial}
          onBack={() => setStage('menu')}
          onPayCash={() => setStage('cash-slip')}
          onPayCard={() => setStage('card')}
        />
      )}
      {stage === 'card' && (
        <KioskCardPayment
          session={{ ...session, branch_id: place.branchId, customer_id: place.tenantId }}
          isSandbox={Boolean(branchData.is_sandbox)}
          cart={cart}
          guest={guest}
          onHold={setHeld}
          onCancel={() => setStage('checkout')}
          onDone={reset}
        />
      )}
      {stage === 'cash-slip' && (
        <KioskCounterVoucher
          branchId={place.branchId}
          branchName={branchData.name ?? business.name}
          terminalCode={session.terminal_code ?? ''}
          guest={guest}
          lines={cart.cart}
          vatRate={vatRate}
          printer={printer}
          order={orderVoucher.current}
          onHold={setHeld}
          onBack={() => setStage('menu')}
          onClose={reset}
        />
      )}
      <StillThere isAsking={isAsking} onLeave={reset} />
    </div>
  )
}
