import { formatMoney } from '@/shared/money'
import type { CartLine } from '../cart/cartLine'
import { quantityText } from '../cart/typedQuantity'
import { NumberKeys } from '../order/NumberKeys'
import { billsByItem } from './bills'
import type { SplitProps } from './SplitBillDialog'
import { SplitButton } from './SplitButton'

const BILLS = [1, 2, 3, 4] as const

export function SplitByItem({ cart, total, onSplit, state }: SplitProps<Record<string, number>>) {
  const [chosen, setChosen] = state
  const billOf = ({ key }: CartLine) => chosen[key] ?? 1
  const bills = billsByItem(cart, billOf, total)
  const due = bills.filter(({ amount }) => amount > 0)
  return (
    <>
      <p>Assign each item to a bill number</p>
      <ul className="min-h-0 flex-1 overflow-y-auto overscroll-contain">
        {cart.map((line) => (
          <li key={line.key} className="flex items-center gap-3 border-hairline border-b py-1">
            <span className="min-w-0 flex-1 leading-5">
              <span className="break-words font-medium">{line.name}</span>
              <span className="block text-muted-foreground text-sm tabular-nums">
                {quantityText(line.quantity, line.typedUnit)}x {formatMoney(line.price)}
              </span>
            </span>
            <NumberKeys
              numbers={BILLS}
              value={billOf(line)}
              label={(number) => `Bill ${number}: ${line.name}`}
              onChoose={(number) => setChosen({ ...chosen, [line.key]: number })}
            />
          </li>
        ))}
      </ul>
      <dl className="grid grid-cols-4 gap-2" aria-live="polite">
        {BILLS.map((number) => {
          const amount = due.find((bill) => bill.number === number)?.amount
          return (
            <div key={number} className={amount === undefined ? 'invisible' : undefined}>
              <dt className="text-muted-foreground text-sm">Bill {number}</dt>
              <dd className="font-semibold text-2xl tabular-nums tracking-tight">
                {formatMoney(amount ?? 0)}
              </dd>
            </div>
          )
        })}
      </dl>
      <SplitButton
        // A bill of returned goods alone would pay out.
        disabled={due.length === 0 || bills.some(({ amount }) => amount < 0)}
        onClick={() => onSplit(due.map(({ amount }) => amount))}
      >
        Split by Items
      </SplitButton>
    </>
  )
}
