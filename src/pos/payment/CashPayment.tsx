import { useState } from 'react'
import { isAndroidTerminal } from '@/core/shell/platform'
import { formatMoney, roundCents } from '@/shared/money'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/Input'
import { KeypadKey } from '@/ui/KeypadKey'
import { Label } from '@/ui/Label'
import { isAmount } from './amounts'
import { NumericKeypad } from './NumericKeypad'
import { OverTender } from './OverTender'
import { QUICK_CASH_AMOUNTS } from './paymentChoices'
import { amountOf, type StepProps } from './tenderChoice'

/** Nobody pays or gets back a single cent. */
const CENT = 0.01

export function CashPayment({ total, isBusy, complete, back }: StepProps) {
  const [text, setText] = useState('')
  const [isAsking, setIsAsking] = useState(false)
  const tendered = amountOf(text)
  const change = roundCents(tendered - total)
  const isEnough = change >= -CENT

  if (isAsking) {
    return <OverTender {...{ total, tendered, change, isBusy, complete }} back={() => setIsAsking(false)} />
  }
  function finish() {
    if (isBusy || !isEnough) return
    if (change > CENT) setIsAsking(true)
    else complete({ paymentMethod: 'cash', cashTendered: tendered })
  }
  return (
    <form
      className="grid gap-4 sm:grid-cols-[1fr_17rem] sm:gap-6"
      onSubmit={(event) => {
        event.preventDefault()
        finish()
      }}
    >
      <div className="flex min-w-0 flex-col gap-3">
        <Label htmlFor="cash-tendered">Cash Tendered</Label>
        <Input
          id="cash-tendered"
          className="h-16 bg-card! text-right font-semibold text-3xl tabular-nums low:h-14"
          placeholder="0.00"
          autoComplete="off"
          // The pad stands beside it: the system's keyboard would only cover the change.
          inputMode="none"
          readOnly={isAndroidTerminal()}
          autoFocus
          value={text}
          onValueChange={(typed) => isAmount(typed) && setText(typed)}
        />
        {/* Typed like the pad: of two quick touches none may get lost. */}
        <div data-rollover className="grid grid-cols-3 gap-2">
          {QUICK_CASH_AMOUNTS.map((amount) => (
            <KeypadKey
              key={amount}
              className="h-14 text-lg low:h-12"
              onPress={() => setText(String(roundCents(tendered + amount)))}
            >
              R{amount}
            </KeypadKey>
          ))}
          <KeypadKey
            variant="secondary"
            tabIndex={0}
            className="col-span-2 h-14 text-lg low:h-12"
            onPress={() => setText(total.toFixed(2))}
          >
            Exact — {formatMoney(total)}
          </KeypadKey>
          <KeypadKey variant="ghost" className="h-14 text-base low:h-12" onPress={() => setText('')}>
            Clear
          </KeypadKey>
        </div>
        <div className="mt-auto rounded-lg bg-muted px-4 py-3 text-right" role="status">
          <span className="flex justify-between text-muted-foreground">
            Change Due
            {!isEnough && tendered > 0 && <span>{formatMoney(-change)} short</span>}
          </span>
          <span
            className={cn(
              'font-bold text-6xl tabular-nums leading-none tracking-tight low:text-5xl low:leading-none',
              isEnough ? 'text-success' : 'text-destructive',
            )}
          >
            {formatMoney(Math.max(0, change))}
          </span>
        </div>
      </div>
      <NumericKeypad value={text} onChange={setText} onSubmit={isEnough ? finish : undefined} />
      <div className="grid grid-cols-[auto_1fr] gap-2 sm:col-span-2">
        <Button variant="outline" size="lg" onClick={back}>
          Back
        </Button>
        <Button type="submit" size="lg" disabled={isBusy || !isEnough}>
          Complete Sale
        </Button>
      </div>
    </form>
  )
}
