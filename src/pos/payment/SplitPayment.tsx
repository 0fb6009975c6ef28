import { useState } from 'react'
import { formatMoney, roundCents } from '@/shared/money'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/Input'
import { Label } from '@/ui/Label'
import { isAmount } from './amounts'
import { NumericKeypad } from './NumericKeypad'
import { amountOf, type StepProps } from './tenderChoice'

export function SplitPayment({ total, isBusy, complete, back }: StepProps) {
  const [cashText, setCashText] = useState('')
  const [cardText, setCardText] = useState('')
  const [cash, card] = [amountOf(cashText), amountOf(cardText)]
  const sum = roundCents(cash + card)
  const isWhole = sum === total

  function setCash(text: string) {
    setCashText(text)
    if (text !== '') setCardText(Math.max(0, total - amountOf(text)).toFixed(2))
  }
  function finish() {
    if (!isBusy && isWhole) complete({ paymentMethod: 'cash', splitCash: cash, splitCard: card })
  }
  return (
    <form
      className="grid gap-4 sm:grid-cols-[1fr_17rem] sm:gap-6"
      onSubmit={(event) => {
        event.preventDefault()
        finish()
      }}
    >
      <div className="flex min-w-0 flex-col gap-4">
        <p className="text-muted-foreground">Split total of {formatMoney(total)} between cash and card</p>
        <div className="grid gap-1.5">
          <Label htmlFor="split-cash">Cash Amount</Label>
          <Input
            id="split-cash"
            className="h-16 text-right font-semibold text-3xl tabular-nums"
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
            className="pointer-events-none h-16 text-right font-semibold text-3xl tabular-nums"
            placeholder="0.00"
            readOnly
            tabIndex={-1}
            value={cardText}
          />
        </div>
        <p role="status" className="min-h-12 text-destructive">
          {!isWhole && `Split amounts must equal ${formatMoney(total)}(currently ${formatMoney(sum)})`}
        </p>
      </div>
      <NumericKeypad value={cashText} onChange={setCash} onSubmit={isWhole ? finish : undefined} />
      <div className="grid grid-cols-[auto_1fr] gap-2 sm:col-span-2">
        <Button variant="outline" size="lg" onClick={back}>
          Back
        </Button>
        <Button type="submit" size="lg" disabled={isBusy || !isWhole}>
          Complete Split Payment
        </Button>
      </div>
    </form>
  )
}
