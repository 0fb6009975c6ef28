/*
 * Lets the cashier put each line of the cart, or each single item of a divided line, on a numbered
 * bill. The choices live in the dialog's state by line key, and the bills are worked out from them
 * and the cart on each render, so nothing has to be kept in step when the cart changes. Confirming
 * passes on the amounts alone, without their bill numbers.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import type { CartLine } from '@/sale/cart/cartLine'
import { quantityText } from '@/sale/cart/typedQuantity'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { NumberKeys } from '../order/NumberKeys'
import { type BillsOfLines, billsByItem, canDivide, divided, partsOf } from './bills'
import type { SplitProps } from './SplitBillDialog'
import { SplitButton } from './SplitButton'

const FEWEST_BILLS = 4
const MOST_BILLS = 20

export function SplitByItem({ cart, total, guests, onSplit, state }: SplitProps<BillsOfLines>) {
  // Belongs to the dialog and outlives its closing, while `wanted` below starts again at the
  // fewest.
  const [chosen, setChosen] = state
  // Only a lower limit. "Add Bill" sets it from `count`, not from itself: with six guests and four
  // wanted, 5 would change nothing, but 7 adds a bill.
  const [wanted, setWanted] = useState(FEWEST_BILLS)
  // The highest bill in use counts too, so that its key stays on offer: four wanted, six guests
  // and a line on bill 8 make 8. Twenty-five guests still get 20.
  const count = Math.min(
    MOST_BILLS,
    Math.max(wanted, guests ?? 0, ...cart.flatMap((line) => partsOf(line, chosen))),
  )
  const numbers = Array.from({ length: count }, (_, at) => at + 1)
  const bills = billsByItem(cart, chosen, total)
  // Bills without an amount are left out, which doesn't alter the sum. One below zero is left out
  // here as well, so the button looks at all `bills` to find it and stays disabled.
  const due = bills.filter(({ amount }) => amount > 0)
  return (
    <>
      <div className="flex items-center justify-between gap-4">
        <p>Assign each item to a bill number</p>
        <Button variant="outline" disabled={count === MOST_BILLS} onClick={() => setWanted(count + 1)}>
          <Plus aria-hidden />
          Add Bill
        </Button>
      </div>
      <ul className="min-h-0 flex-1 overflow-y-auto overscroll-contain">
        {cart.flatMap((line) =>
          partsOf(line, chosen).map((bill, at, { length: parts }) => (
            <Item
              // biome-ignore lint/suspicious/noArrayIndexKey: one of three beers is like the next
              key={`${line.key}${at}`}
              {...{ line, bill, numbers }}
              part={parts > 1 ? `${at + 1} of ${parts}` : null}
              onChoose={(number) =>
                setChosen({ ...chosen, [line.key]: partsOf(line, chosen).with(at, number) })
              }
              onDivide={() => setChosen({ ...chosen, [line.key]: divided(line, chosen) })}
            />
          )),
        )}
      </ul>
      <div className="flex items-end gap-6 max-sm:flex-col max-sm:items-stretch max-sm:gap-2">
        <dl className="grid flex-1 grid-cols-3 gap-x-3 text-sm tabular-nums" aria-live="polite">
          {due.map(({ number, amount }) => (
            <div key={number} className="flex flex-wrap items-baseline justify-between gap-x-1">
              <dt className="text-muted-foreground">Bill {number}</dt>
              <dd className="font-semibold">{money(amount)}</dd>
            </div>
          ))}
        </dl>
        <SplitButton
          // A bill of returned goods alone would pay out.
          disabled={due.length === 0 || bills.some(({ amount }) => amount < 0)}
          onClick={() => onSplit(due.map(({ amount }) => amount))}
        >
          Split by Items
        </SplitButton>
      </div>
    </>
  )
}

interface ItemProps {
  line: CartLine
  /** Which of the line's, once its guests don't pay it together. */
  part: string | null
  /**
   * Bill 1 until somebody chooses another.
   */
  bill: number
  numbers: readonly number[]
  /**
   * Changes this part only: choosing 5 for the second of [2, 2, 2] gives [2, 5, 2].
   */
  onChoose: (bill: number) => void
  /**
   * Offered while the line is whole and has several countable items. Three beers on bill 2 become
   * [2, 2, 2], and each then has its own row.
   */
  onDivide: () => void
}

/**
 * A whole line shows its quantity, such as "3x", and a part its place, such as "2 of 3". The price
 * beside it is that of one item in both cases.
 */
function Item({ line, part, bill, numbers, onChoose, onDivide }: ItemProps) {
  const { name, quantity, typedUnit, price } = line
  return (
    <li className="flex flex-wrap items-center justify-end gap-x-3 gap-y-1 border-hairline border-b py-1">
      <span className="min-w-40 flex-1 leading-5">
        <span className="break-words font-medium">{name}</span>
        <span className="block text-muted-foreground text-sm tabular-nums">
          {part ?? `${quantityText(quantity, typedUnit)}x`} {money(price)}
        </span>
      </span>
      {!part && canDivide(line) && (
        <Button variant="outline" className="h-11 px-3" instantTouch={false} onClick={onDivide}>
          Divide
        </Button>
      )}
      <NumberKeys
        numbers={numbers}
        value={bill}
        label={(number) => `Bill ${number}: ${name}${part ? ` ${part}` : ''}`}
        onChoose={onChoose}
      />
    </li>
  )
}
