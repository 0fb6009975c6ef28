import { useState } from 'react'
import { formatMoney, roundCents } from '@/shared/money'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/Field'
import { AmountInput } from './AmountInput'
import { amountOf, type StepProps } from './tenderChoice'

const QUICK_TIPS = [5, 10, 20, 50]

export function CardPayment({ total, isBusy, complete, back }: StepProps) {
  const [tipText, setTipText] = useState('')
  const [receivedText, setReceivedText] = useState('')
  const tip = amountOf(tipText)

  /** The last word counts: a tip that was typed is no longer what the total received says. */
  function setTip(text: string) {
    setTipText(text)
    setReceivedText('')
  }
  function setReceived(text: string) {
    setReceivedText(text)
    const rest = roundCents(amountOf(text) - total)
    setTipText(rest > 0 ? String(rest) : '')
  }
  return (
    <form
      className="grid gap-4"
      onSubmit={(event) => {
        event.preventDefault()
        complete({ paymentMethod: 'card', tipAmount: tip > 0 ? tip : undefined })
      }}
    >
      <div className="flex items-center justify-between gap-4 rounded-lg bg-muted px-4 py-3">
        <span>Card Payment</span>
        <span className="font-bold text-5xl tabular-nums leading-none tracking-tight">
          {formatMoney(total)}
        </span>
      </div>
      <Button
        autoFocus
        className="h-16 text-xl tabular-nums"
        variant={tip > 0 ? 'outline' : 'default'}
        disabled={isBusy}
        onClick={() => complete({ paymentMethod: 'card' })}
      >
        Exact — {formatMoney(total)}
      </Button>
      <div className="grid gap-x-6 gap-y-4 sm:grid-cols-2">
        <div className="grid content-start gap-3">
          <Divider>or add tip</Divider>
          <Field label="Tip Amount">
            {(aria) => <AmountInput {...aria} placeholder="0.00" value={tipText} onChange={setTip} />}
          </Field>
          <div className="grid grid-cols-4 gap-2">
            {QUICK_TIPS.map((amount) => (
              <Button key={amount} variant="outline" className="px-0" onClick={() => setTip(String(amount))}>
                R{amount}
              </Button>
            ))}
          </div>
        </div>
        <div className="grid content-start gap-3">
          <Divider>or enter total received</Divider>
          <Field
            label="Total Amount Received"
            hint="Enter the rounded-up amount the customer is paying — the tip is calculated automatically"
          >
            {(aria) => (
              <AmountInput
                {...aria}
                placeholder={total.toFixed(2)}
                value={receivedText}
                onChange={setReceived}
              />
            )}
          </Field>
        </div>
      </div>
      {/* Keeps its place while there is no tip, so that nothing moves under a finger. */}
      <div className="min-h-25" role="status">
        {tip > 0 && (
          <div className="flex flex-wrap items-center gap-3 rounded-lg border border-primary/40 bg-primary/5 p-3">
            <p className="grid flex-1">
              <span className="text-muted-foreground text-sm">Total to charge on card</span>
              <span className="font-bold text-2xl tabular-nums">{formatMoney(total + tip)}</span>
              <span className="text-muted-foreground text-sm tabular-nums">
                {formatMoney(total)} sale + {formatMoney(tip)} tip
              </span>
            </p>
            <Button type="submit" size="lg" disabled={isBusy}>
              Pay {formatMoney(total + tip)} with Tip
            </Button>
          </div>
        )}
      </div>
      <Button variant="outline" size="lg" className="justify-self-start" onClick={back}>
        Back
      </Button>
    </form>
  )
}

function Divider({ children }: { children: string }) {
  return (
    <span className="flex items-center gap-3 text-muted-foreground text-sm before:h-px before:flex-1 before:bg-border after:h-px after:flex-1 after:bg-border">
      {children}
    </span>
  )
}
