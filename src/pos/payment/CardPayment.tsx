import { useState } from 'react'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { LargeAmount } from '@/ui/figures/LargeAmount'
import { AmountInput } from './AmountInput'
import { FIELDS_BESIDE, SUBMIT } from './sheet'
import { amountOf, type StepProps, useTenderShown } from './tenderChoice'

/** On a hand-held till two of them are as high as the button beside them. */
const SECOND = 'h-18 px-8 text-lg max-sm:px-4 max-sm:not-only:h-11 max-sm:not-only:flex-none'

const QUICK_TIPS = [5, 10, 20, 50]

export function CardPayment({ total, isBusy, complete, back, onTender }: StepProps) {
  const [tipText, setTipText] = useState('')
  const [receivedText, setReceivedText] = useState('')
  const tip = amountOf(tipText)
  useTenderShown({ total, onTender }, { method: 'card', tendered: roundCents(total + tip) })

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
      className={FIELDS_BESIDE}
      onSubmit={(event) => {
        event.preventDefault()
        complete({ paymentMethod: 'card', tipAmount: tip > 0 ? tip : undefined })
      }}
    >
      <div className="self-end sm:col-start-2" role="status">
        <span className="flex justify-between font-medium">
          Card Payment
          {tip > 0 && <span>Total to charge on card</span>}
        </span>
        <LargeAmount className="text-7xl leading-none tracking-tighter">{money(total + tip)}</LargeAmount>
        {/* Keeps its place while there is no tip, so that nothing moves under a finger. */}
        <span className="block min-h-6 text-right text-muted-foreground tabular-nums">
          {tip > 0 && `${money(total)} sale + ${money(tip)} tip`}
        </span>
      </div>
      <div className="grid content-end gap-3 tight:gap-1.5 sm:col-start-1 sm:row-start-1">
        <Divider>or add tip</Divider>
        <Field label="Tip Amount">
          {(aria) => <AmountInput {...aria} placeholder="0.00" value={tipText} onChange={setTip} />}
        </Field>
        <div className="grid grid-cols-4 gap-2">
          {QUICK_TIPS.map((amount) => (
            <Button
              key={amount}
              variant="outline"
              className="h-16 px-0 text-xl tight:h-11"
              onClick={() => setTip(String(amount))}
            >
              R{amount}
            </Button>
          ))}
        </div>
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
      <div className="flex gap-2 max-sm:flex-col">
        <Button variant="outline" className={SECOND} onClick={back}>
          Back
        </Button>
        {tip > 0 && (
          <Button
            variant="outline"
            className={`${SECOND} flex-1 px-2 tabular-nums`}
            disabled={isBusy}
            onClick={() => complete({ paymentMethod: 'card' })}
          >
            Exact — {money(total)}
          </Button>
        )}
      </div>
      <Button type="submit" autoFocus className={SUBMIT} disabled={isBusy}>
        {tip > 0 ? `Pay ${money(total + tip)} with Tip` : `Exact — ${money(total)}`}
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
