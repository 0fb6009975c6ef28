import { useState } from 'react'
import { isAndroidTerminal } from '@/core/shell/platform'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/fields/Input'
import { Label } from '@/ui/fields/Label'
import { LargeAmount } from '@/ui/figures/LargeAmount'
import { KeypadKey } from '@/ui/touch/KeypadKey'
import { NumericKeypad, PAD_BESIDE } from './NumericKeypad'
import { OverTender } from './OverTender'
import { QUICK_CASH_AMOUNTS } from './paymentChoices'
import { FIELDS_BESIDE, SUBMIT } from './sheet'
import { amountOf, type StepProps, useTenderShown } from './tenderChoice'
import { isAmount } from './typedAmount'

/** Nobody pays or gets back a single cent. */
const CENT = 0.01

export function CashPayment({ total, isBusy, complete, back, onTender }: StepProps) {
  const [text, setText] = useState('')
  const [isAsking, setIsAsking] = useState(false)
  const tendered = amountOf(text)
  const change = roundCents(tendered - total)
  const isEnough = change >= -CENT
  useTenderShown({ total, onTender }, { method: 'cash', tendered, change: Math.max(0, change) })

  if (isAsking) {
    return <OverTender {...{ total, tendered, change, isBusy, complete }} back={() => setIsAsking(false)} />
  }
  function finish() {
    if (isBusy || !isEnough) return
    if (change > CENT) setIsAsking(true)
    else complete({ paymentMethod: 'cash', cashTendered: tendered })
  }
  return (
    // All that most payments need stands in one column over the order, above the button that the finger came from.
    <form
      className={FIELDS_BESIDE}
      onSubmit={(event) => {
        event.preventDefault()
        finish()
      }}
    >
      <div className="grid content-between gap-4 tight:gap-2 sm:col-start-2">
        <div className="grid gap-1.5">
          <Label htmlFor="cash-tendered">Cash Tendered</Label>
          <Input
            id="cash-tendered"
            className="h-18 bg-card! text-right font-semibold text-4xl tabular-nums tracking-tight tight:h-14"
            placeholder="0.00"
            autoComplete="off"
            // The pad stands beside it: the system's keyboard would only cover the change.
            inputMode="none"
            readOnly={isAndroidTerminal()}
            autoFocus
            value={text}
            onValueChange={(typed) => isAmount(typed) && setText(typed)}
          />
        </div>
        {/* Typed like the pad: of two quick touches none may get lost. */}
        <div data-rollover className="grid grid-cols-3 gap-2 tight:grid-cols-6">
          {QUICK_CASH_AMOUNTS.map((amount) => (
            <KeypadKey
              key={amount}
              className="h-18 tight:h-12 tight:px-0 tight:text-lg"
              onPress={() => setText(String(roundCents(tendered + amount)))}
            >
              R{amount}
            </KeypadKey>
          ))}
          <KeypadKey
            tabIndex={0}
            className="col-span-2 h-14 text-xl tight:col-span-4 tight:h-12"
            onPress={() => setText(total.toFixed(2))}
          >
            Exact — {money(total)}
          </KeypadKey>
          <KeypadKey className="h-14 text-xl tight:col-span-2 tight:h-12" onPress={() => setText('')}>
            Clear
          </KeypadKey>
        </div>
        <div role="status">
          <span className="flex justify-between font-medium">
            Change Due
            {!isEnough && tendered > 0 && <span>{money(-change)} short</span>}
          </span>
          <LargeAmount
            className={cn(
              'text-7xl leading-none tracking-tighter tight:text-5xl',
              !isEnough && 'text-muted-foreground',
            )}
          >
            {money(Math.max(0, change))}
          </LargeAmount>
        </div>
      </div>
      <NumericKeypad
        value={text}
        onChange={setText}
        hasOwnKeys={false}
        className={`${PAD_BESIDE} sm:col-start-1 sm:row-start-1`}
      />
      <Button variant="outline" className="h-18 justify-self-start px-8 text-lg max-sm:px-4" onClick={back}>
        Back
      </Button>
      <Button type="submit" className={SUBMIT} disabled={isBusy || !isEnough}>
        Complete Sale
      </Button>
    </form>
  )
}
