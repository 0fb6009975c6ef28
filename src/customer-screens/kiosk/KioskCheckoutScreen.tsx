/*
 * Shows the order a last time, takes the name to call out, and offers the ways to pay. The screen
 * keeps no state: guest and cart come from the caller, each edit of the name goes back through
 * onNameChange, and a pay button merely reports the choice. Both ways of paying wait for the same
 * condition, a cart with lines and a long enough name. A guest who is a member has his name filled
 * in and can't change it here.
 */
import { Banknote, CreditCard, type LucideIcon } from 'lucide-react'
import { itemsText } from '@/sale/cart/itemsText'
import type { Cart } from '@/sale/cart/useCart'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import { OnScreenKeys } from '@/ui/touch/OnScreenKeys'
import { type Business, KioskHeader } from './KioskHeader'
import { calledName, type KioskGuest, type KioskOrderType } from './kioskOrder'
import { OrderLines } from './OrderLines'
import { OrderTotals } from './OrderTotals'

/** "A" is no name to call out. */
const SHORTEST_NAME = 2
/**
 * Counted in the units of a JavaScript string, in which an emoji takes two or more.
 */
const LONGEST_NAME = 40

const TYPES: Record<KioskOrderType, string> = { dinein: 'Dine-In', takeaway: 'Take-Away' }

interface KioskCheckoutScreenProps {
  business: Business
  cart: Cart
  guest: KioskGuest
  onNameChange: (name: string) => void
  /**
   * Changes only the wording under the cash button: a voucher with a printer, a code on the screen
   * without one.
   */
  hasPrinter: boolean
  /**
   * Without it the card button is left out, and the cash button takes the whole row.
   */
  takesCards: boolean
  onBack: () => void
  onPayCash: () => void
  onPayCard: () => void
}

export function KioskCheckoutScreen(props: KioskCheckoutScreenProps) {
  const { business, cart, guest, onNameChange, hasPrinter, takesCards, onBack } = props
  // The order can be empty here, and then neither button works, whatever the name.
  const isReady = cart.cart.length > 0 && calledName(guest).length >= SHORTEST_NAME
  // Shared by the input and the keys on the screen. The input's maxLength doesn't hold for those
  // keys, so the cut is made here as well. It comes after the capital because that can lengthen
  // the text: "ß" becomes "SS".
  const type = (name: string) => onNameChange(capitalised(name).slice(0, LONGEST_NAME))
  // The keys on the screen hand over a function that turns the present text into the next, so it
  // is applied to guest.name. For a member they are left out, the field is read-only and it
  // doesn't take the focus.
  return (
    <div className="flex h-full flex-col">
      <KioskHeader business={business} title="Review & Pay">
        <Button variant="outline" size="lg" onClick={onBack}>
          Back to Menu
        </Button>
      </KioskHeader>
      <main className="grid min-h-0 flex-1 grid-cols-[1fr_1.35fr] portrait:grid-cols-1 portrait:grid-rows-[1fr_auto]">
        <section
          aria-label="Order"
          className="flex min-h-0 flex-col gap-4 border-r p-6 low:gap-2 low:px-4 low:py-2 portrait:border-r-0 portrait:border-b"
        >
          <h2 className="font-semibold text-xl">
            {TYPES[guest.orderType]} · {itemsText(cart.totals.itemCount)}
          </h2>
          <OrderLines lines={cart.cart} />
          <OrderTotals totals={cart.totals} />
        </section>
        <section
          aria-label="Payment"
          className="flex min-h-0 flex-col justify-between gap-4 overflow-y-auto p-6 low:gap-2 low:px-4 low:py-2"
        >
          <div className="grid gap-3 low:gap-1.5">
            <label htmlFor="customer-name" className="font-semibold text-xl">
              Customer name (for collection)
            </label>
            <Input
              id="customer-name"
              autoFocus={!guest.member}
              autoComplete="off"
              spellCheck={false}
              // The device's own keyboard would cover the page.
              inputMode="none"
              maxLength={LONGEST_NAME}
              placeholder="Your name"
              className="h-16 text-2xl low:h-12"
              readOnly={guest.member !== null}
              value={guest.member?.firstName ?? guest.name}
              onValueChange={type}
            />
            <p className="text-muted-foreground">We'll call your name when your order is ready.</p>
            {!guest.member && <OnScreenKeys mode="qwerty" onEdit={(edit) => type(edit(guest.name))} />}
          </div>
          <div className="flex gap-3">
            {takesCards && (
              <PayButton
                data-payment-confirm
                icon={CreditCard}
                name="Pay by Card"
                text="Tap, insert or swipe at the pin pad"
                disabled={!isReady}
                onPress={props.onPayCard}
              />
            )}
            <PayButton
              icon={Banknote}
              name="Pay Cash at Counter"
              text={
                hasPrinter
                  ? 'A voucher prints — take it to the cashier'
                  : 'You get a code — take it to the cashier'
              }
              disabled={!isReady}
              onPress={props.onPayCash}
            />
          </div>
        </section>
      </main>
    </div>
  )
}

/** A guest who stands types his name as it comes. */
const capitalised = (name: string) => name.replace(/^\p{Ll}/u, (letter) => letter.toUpperCase())

/**
 * The mark is optional and can only be true, so a button either carries the attribute or lacks it.
 */
interface PayButtonProps {
  /** Only a guest himself pays by card. */
  'data-payment-confirm'?: true
  icon: LucideIcon
  name: string
  text: string
  disabled: boolean
  onPress: () => void
}

/**
 * Renamed to Icon because JSX takes a lower-case tag for an HTML element. Whatever isn't named
 * here lands in marks and goes on to the Button, which is how the payment mark gets there.
 */
function PayButton({ icon: Icon, name, text, disabled, onPress, ...marks }: PayButtonProps) {
  return (
    <Button
      {...marks}
      className="h-28 min-w-0 flex-1 flex-col gap-1 low:h-16 low:gap-0 whitespace-normal px-3 text-center"
      disabled={disabled}
      onClick={onPress}
    >
      <span className="flex items-center gap-3 font-semibold text-xl leading-6">
        <Icon aria-hidden className="size-7!" />
        {name}
      </span>
      <span className="font-normal">{text}</span>
    </Button>
  )
}
