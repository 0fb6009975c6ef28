import { useState } from 'react'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import { Label } from '@/ui/fields/Label'
import { NumericKeypad, PAD_BESIDE } from './NumericKeypad'
import { FIELDS_BESIDE, SUBMIT } from './sheet'
import { amountOf, type StepProps, useTenderShown } from './tenderChoice'
import { isAmount } from './typedAmount'

const AMOUNT = 'h-18 text-right font-semibold text-4xl tabular-nums tracking-tight tight:h-14'

export function SplitPayment({ total, isBusy, complete, back, onTender }: StepProps) {
  const [cashText, setCashText] = useState('')
  const [cardText, setCardText] = useState('')
  const [cash, card] = [amountOf(cashText), amountOf(cardText)]
  const sum = roundCents(cash + card)
  const isWhole = sum === total
  const typed = {
    tendered: sum,
    change: Math.max(0, roundCents(sum - total)),
    splitCash: cash,
    splitCard: card,
  }
  useTenderShown({ total, onTender }, { method: 'split', ...typed })

  function setCash(text: string) {
    setCashText(text)
    if (text !== '') setCardText(Math.max(0, total - amountOf(text)).toFixed(2))
  }
  function finish() {
    if (!isBusy && isWhole) complete({ paymentMethod: 'cash', splitCash: cash, splitCard: card })
  }
  return (
    <form
      className={FIELDS_BESIDE}
      onSubmit={(event) => {
        event.preventDefault()
        finish()
      }}
    >
      <div className="grid content-end gap-4 tight:gap-2 sm:col-start-2">
        <p className="text-muted-foreground">Split total of {money(total)} between cash and card</p>
        <div className="grid gap-1.5">
          <Label htmlFor="split-cash">Cash Amount</Label>
          <Input
            id="split-cash"
            className={AMOUNT}
            placeholder="0.00"
            autoComplete="off"
            inputMode="none"
            autoFocus
            value={cashText}
            onValueChange={(typed) => isAmount(typed) && setCash(typed)}
          />
        </div>
        <div className="grid gap-1.5">
          <Label htmlFor="split-card">Card Amount</Label>
          <Input
            id="split-card"
            // It follows from the cash, and with the focus it would seem to wait for the pad.
            className={`${AMOUNT} pointer-events-none`}
            placeholder="0.00"
            readOnly
            tabIndex={-1}
            value={cardText}
          />
        </div>
        <p role="status" className={`min-h-12 ${cashText ? 'text-destructive' : 'text-muted-foreground'}`}>
          {!isWhole && `Split amounts must equal ${money(total)} (currently ${money(sum)})`}
        </p>
      </div>
      <NumericKeypad
        value={cashText}
        onChange={setCash}
        hasOwnKeys={false}
        className={`${PAD_BESIDE} sm:col-start-1 sm:row-start-1`}
      />
      <Button variant="outline" className="h-18 justify-self-start px-8 text-lg max-sm:px-4" onClick={back}>
        Back
      </Button>
      <Button type="submit" className={SUBMIT} disabled={isBusy || !isWhole}>
        Complete Split Payment
      </Button>
    </form>
  )
}
