/*
 * Asks for a weight, a volume or a count and shows the price while it is typed. Field and keypad
 * write the same text, and quantity, price and doubt are worked out from it on each render. A
 * weight or volume too large for the scale isn't entered at the first submit: the second one takes
 * it as grams or millilitres, and a button beside it takes it as it stands. `onEnter` doesn't
 * close the dialog; that is left to the caller.
 */
import { useState } from 'react'
import { isAndroidTerminal } from '@/core/shell/platform'
import { lineAmount } from '@/sale/cart/totals'
import { perUnit, quantityText, type TypedUnit } from '@/sale/cart/typedQuantity'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/fields/Input'
import { Label } from '@/ui/fields/Label'
import { LargeAmount } from '@/ui/figures/LargeAmount'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { NumericKeypad, PAD_BESIDE } from '../payment/NumericKeypad'
import { FIELDS_BESIDE, SHEET, SUBMIT } from '../payment/sheet'
import { amountOf } from '../payment/tenderChoice'
import { GRAMS, isAmount } from '../payment/typedAmount'

interface QuantityDialogProps extends QuantityFormProps {
  open: boolean
  onOpenChange: (open: boolean) => void
}

const LABELS = { kg: 'Weight in kg', litre: 'Volume in litres', each: 'Quantity' }

/** Scales at a counter end there. What is more was typed in grams, or comes from the cold room. */
const HEAVIEST_ON_SCALE = 30

/**
 * The small unit comes first and is a thousandth of the second. There is no entry for `each`, as a
 * count of pieces is never doubted.
 */
const SMALL_AND_LARGE = { kg: ['g', 'kg'], litre: ['ml', 'litres'] }

/** Asks how much is on the scale. Three keys and Enter are enough for 0.750 kg: ".75". */
export function QuantityDialog({ open, onOpenChange, ...form }: QuantityDialogProps) {
  // Gone at once, like the payment: the next item is in the cashier's hand.
  if (!open) return null
  // As nothing is drawn while closed, the form is mounted anew at each opening and begins with an
  // empty field and no doubt.
  return (
    <Dialog open onOpenChange={onOpenChange}>
      <DialogContent {...TAKES_NO_SCANS} className={SHEET} holdsPage={false}>
        <DialogHeader>
          <DialogTitle className="line-clamp-2 text-3xl leading-9 tracking-tight">{form.name}</DialogTitle>
          <DialogDescription className="text-lg tabular-nums">
            {money(Math.abs(form.price)) + (perUnit(form.unit) || ' each')}
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="flex flex-col sm:pr-2 sm:pb-2">
          <QuantityForm {...form} back={() => onOpenChange(false)} />
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

interface QuantityFormProps {
  name: string
  /** Of one unit, with VAT. */
  price: number
  /**
   * Without it the quantity is labelled and treated as `each`.
   */
  unit?: TypedUnit
  /** What the line holds already. */
  typed?: number
  /**
   * Gets the quantity in the unit of the price: kg, even where grams were typed.
   */
  onEnter: (quantity: number) => void
}

function QuantityForm({ price, unit, typed = 0, onEnter, back }: QuantityFormProps & { back: () => void }) {
  // Stays empty even where the line holds a quantity, which shows only as the placeholder. The
  // first key therefore begins a new number instead of adding to the old one.
  const [text, setText] = useState('')
  const quantity = amountOf(text)
  // Set only above the limit: 30 kg is entered straight away, 30.5 kg is asked about, and 750
  // pieces pass.
  const units = unit && unit !== 'each' && quantity > HEAVIEST_ON_SCALE ? SMALL_AND_LARGE[unit] : null
  // Keeps the doubted text rather than a flag. Once 750 becomes 75 the two differ, the doubt is
  // gone without a reset, and the next Enter asks again.
  const [doubted, setDoubted] = useState('')
  const isDoubted = units !== null && doubted === text
  // With nothing typed yet this is the price of what the line already holds. The sign is dropped,
  // so a negative price shows as a plain amount.
  const amount = money(Math.abs(lineAmount({ price, quantity: quantity || typed })))
  return (
    <form
      className={FIELDS_BESIDE}
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load the page anew.
        event.preventDefault()
        // Has to come before the check of `units`, which is still set while in doubt: the second
        // Enter would only ask again. `toFixed` keeps the result to as many decimals as the field
        // accepts.
        if (isDoubted) onEnter(Number((quantity / 1000).toFixed(GRAMS)))
        else if (units) setDoubted(text)
        else if (quantity > 0) onEnter(quantity)
      }}
    >
      <div className="grid content-between gap-4 sm:col-start-2">
        <div className="grid gap-1.5">
          <Label htmlFor="typed-quantity">{LABELS[unit ?? 'each']}</Label>
          <Input
            id="typed-quantity"
            className="h-18 bg-card! text-right font-semibold text-4xl tabular-nums tracking-tight tight:h-14"
            placeholder={quantityText(typed, unit).split(' ')[0]}
            autoComplete="off"
            inputMode="none"
            readOnly={isAndroidTerminal()}
            autoFocus
            value={text}
            onValueChange={(next) => isAmount(next, GRAMS) && setText(next)}
          />
        </div>
        <div role="status">
          <span className={cn('font-medium', isDoubted && 'text-warning')}>
            {isDoubted ? 'More than a scale takes' : 'Price'}
          </span>
          <LargeAmount
            className={cn(
              'text-7xl leading-none tracking-tighter tight:text-5xl',
              quantity === 0 && 'text-muted-foreground',
            )}
          >
            {amount}
          </LargeAmount>
        </div>
      </div>
      <NumericKeypad
        value={text}
        onChange={setText}
        decimals={GRAMS}
        hasOwnKeys={false}
        className={`${PAD_BESIDE} sm:col-start-1 sm:row-start-1`}
      />
      <div className="flex justify-between gap-2">
        <Button variant="outline" className="h-18 px-8 text-lg" onClick={back}>
          Back
        </Button>
        {isDoubted && (
          <Button variant="outline" className="h-18 px-8 text-2xl" onClick={() => onEnter(quantity)}>
            {`${quantity} ${units[1]}`}
          </Button>
        )}
      </div>
      <Button type="submit" className={SUBMIT} disabled={quantity === 0}>
        {/* Whoever presses twice without looking has typed grams. */}
        {isDoubted ? `${quantity} ${units[0]}` : typed > 0 ? 'Change' : 'Add'}
      </Button>
    </form>
  )
}
