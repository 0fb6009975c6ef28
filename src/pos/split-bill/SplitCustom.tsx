/*
 * Takes an amount typed for each bill and shows how much of the total is still open. The texts are
 * kept by the dialog as they were typed, and the amounts are read from them on each render.
 * Confirming is possible once the amounts agree with the total to within a cent.
 */
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { AmountInput } from '../payment/AmountInput'
import { amountOf } from '../payment/tenderChoice'
import { amountOpen, isShared, typedBills } from './bills'
import type { SplitProps } from './SplitBillDialog'
import { SplitButton } from './SplitButton'

export function SplitCustom({ total, onSplit, state: [texts, setTexts] }: SplitProps<string[]>) {
  const amounts = texts.map(amountOf)
  // Below zero when too much was given out: 60 and 50 of 100 leave -10, and 100 - (-10) shows 110
  // as assigned.
  const open = amountOpen(total, amounts)
  return (
    <form
      className="contents"
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and reload the page.
        event.preventDefault()
        // `typedBills` drops the rows without an amount and settles the odd cent: 59.99 and 40 of
        // 100 go out as 60 and 40.
        if (isShared(total, amounts)) onSplit(typedBills(total, amounts))
      }}
    >
      <p>Enter custom amounts for each bill</p>
      <div className="min-h-0 flex-1 overflow-y-auto overscroll-contain">
        <div className="grid gap-2 p-1">
          {texts.map((text, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: rows are only added at the end
            <div key={at} className="grid grid-cols-[5rem_1fr] items-center gap-2">
              <label htmlFor={`bill-${at}`} className="font-medium">
                Bill {at + 1}
              </label>
              <AmountInput
                id={`bill-${at}`}
                className="h-12 text-xl"
                placeholder="0.00"
                value={text}
                onChange={(next) => setTexts(texts.with(at, next))}
              />
            </div>
          ))}
          <Button variant="outline" className="h-12" onClick={() => setTexts([...texts, ''])}>
            + Add Bill
          </Button>
        </div>
      </div>
      <dl className="grid gap-1 text-lg tabular-nums" aria-live="polite">
        <div className="flex justify-between">
          <dt>Total assigned:</dt>
          <dd>{money(roundCents(total - open))}</dd>
        </div>
        <div className={cn('flex justify-between font-semibold', open !== 0 && 'text-destructive')}>
          <dt>Remaining:</dt>
          <dd>{money(open)}</dd>
        </div>
      </dl>
      <SplitButton type="submit" disabled={!isShared(total, amounts)}>
        Confirm Custom Split
      </SplitButton>
    </form>
  )
}
