/*
 * Lets the cashier choose which lines of a sale come back, how many of each, and which numbered
 * units. Nothing is stored here: picks and units come from the parent, and a tap sends a complete
 * new value up through onPick or onChooseUnits. The rules on what is left and what it is worth
 * come from refundChoice, so this code turns them into tiles, steppers and limits. A sale without
 * lines gets a notice with the full amount instead.
 */
import { Hash, Minus, Plus } from 'lucide-react'
import { perUnit, quantityText } from '@/sale/cart/typedQuantity'
import { multiplyMoney } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Alert } from '@/ui/page/Alert'
import { ChoiceTile } from '../lines/ChoiceTile'
import { labelOf } from '../lines/serials'
import { useTill } from '../till/useTill'
import {
  isWithoutLines,
  leftOf,
  linesToRefund,
  type Picks,
  partsOf,
  pick,
  pickAll,
  type RefundableSale,
  type ReturnedUnits,
  refundAmount,
  type SaleLine,
  unitsToChoose,
  worthOf,
} from './refundChoice'

interface RefundLinesProps {
  sale: RefundableSale
  picks: Picks
  /**
   * Receives the whole new set of picks, not just the line that changed.
   */
  onPick: (picks: Picks) => void
  /** The numbered units that lie before the cashier. */
  units: ReadonlySet<string>
  onChooseUnits: (units: ReadonlySet<string>) => void
}

export function RefundLines({ sale, picks, onPick, units, onChooseUnits }: RefundLinesProps) {
  if (isWithoutLines(sale)) return <LostLines sale={sale} />
  const lines = linesToRefund(sale)
  // The picks as they would be with everything chosen; a line with nothing left has no entry, so
  // the count below is of lines that can still be refunded, not of goods.
  const all = pickAll(lines)
  const left = Object.keys(all).length
  // The quantities must match too. With all as { a: 2, b: 1 }, picks of { a: 1, b: 1 } give false
  // and the button fills up the rest; once they are equal it clears them. The check on left is
  // needed because every() is true for an empty list.
  const hasAll = left > 0 && Object.entries(all).every(([id, quantity]) => picks[id] === quantity)
  return (
    <div className="grid gap-3 pr-1 pb-1">
      {left > 1 && (
        <Button
          variant="outline"
          className="h-14"
          aria-pressed={hasAll}
          onClick={() => onPick(hasAll ? {} : all)}
        >
          Everything
        </Button>
      )}
      {left > 0 && (
        <div aria-hidden className={cn(COLUMNS, 'text-muted-foreground text-sm max-sm:hidden')}>
          <span className={cn(CELLS, 'pr-3 pl-12')}>
            <span>Product</span>
            <span className="text-right">Qty</span>
            <span className="text-right">Price</span>
          </span>
          <span className="text-center">Refund Qty</span>
        </div>
      )}
      <ul aria-label="Items" className="grid gap-1">
        {lines.map((line) => (
          <Line
            key={line.id}
            line={line}
            parts={sale.lines.filter(({ part_of }) => part_of === line.id).map(({ name }) => name)}
            picked={picks[line.id] ?? 0}
            onPick={(quantity) => onPick(pick(picks, line, quantity))}
          />
        ))}
      </ul>
      {left === 0 && <p>Nothing is left to refund of this sale.</p>}
      {unitsToChoose(sale, picks).map((product) => (
        <Units key={product.productId} product={product} chosen={units} onChoose={onChooseUnits} />
      ))}
    </div>
  )
}

/** What is sold, and how much of it comes back. */
const COLUMNS = 'grid grid-cols-[minmax(0,1fr)_7.5rem] items-center gap-1'
/** On a hand-held till the figures stand under the name. */
const CELLS =
  'grid gap-x-2 max-sm:grid-cols-[auto_1fr] max-sm:*:first:col-span-2 sm:grid-cols-[1fr_3.5rem_5.5rem] lg:grid-cols-[1fr_5rem_7rem]'

interface LineProps {
  line: SaleLine
  /** What was chosen for a combo comes back with it. */
  parts: string[]
  /**
   * 0 means that the line isn't chosen.
   */
  picked: number
  onPick: (quantity: number) => void
}

/**
 * A tap on the tile takes all that is left or drops the line again, and Quantity narrows it down.
 * With 3 left, a tap picks 3, the stepper goes down to 1, and a second tap on the tile returns to
 * 0.
 */
function Line({ line, parts, picked, onPick }: LineProps) {
  const left = leftOf(line)
  const unit = partsOf(line)
  // With nothing picked this is the worth of all that is left, so the cashier sees it before
  // choosing.
  const worth = worthOf(line, picked || left)
  // True when the customer paid something other than the unit price times the quantity. Two left
  // at 50 make 100; if worthOf gives 90, the tile adds that 90 was paid. A line with nothing left
  // shows no such note.
  const isLess = left > 0 && worth !== multiplyMoney(line.unit_price, picked || left)
  return (
    <li className={COLUMNS}>
      <ChoiceTile
        isChosen={picked > 0}
        disabled={left <= 0}
        className="disabled:opacity-50"
        onClick={() => onPick(picked > 0 ? 0 : left)}
      >
        <span className={cn(CELLS, 'items-baseline tabular-nums')}>
          <span>{line.name || 'Unknown'}</span>
          <span className="sm:text-right">{left > 0 ? quantityText(left, unit) : 'Refunded'}</span>
          <span className="text-right">
            {money(line.unit_price)}
            {perUnit(unit)}
          </span>
        </span>
        {(parts.length > 0 || isLess) && (
          <span className="block font-normal text-muted-foreground text-sm">
            {[...parts, ...(isLess ? [`${money(worth)} was paid`] : [])].join(', ')}
          </span>
        )}
      </ChoiceTile>
      {left > 0 && <Quantity {...{ line, picked, onPick }} />}
    </li>
  )
}

/** Its place is there before it is needed: the tile beside it keeps its width. */
function Quantity({ line, picked, onPick }: Omit<LineProps, 'parts'>) {
  const till = useTill()
  const unit = partsOf(line)
  // Invisible keeps the space and also takes the buttons out of reach of taps and the Tab key
  // while the line isn't chosen.
  const look = picked > 0 ? '' : 'invisible'
  // A line with a unit gets its quantity typed in a dialog, as steps of one wouldn't fit a part of
  // a unit.
  if (unit) {
    return (
      <Button
        variant="outline"
        aria-label={`Quantity of ${line.name}`}
        className={`h-14 w-30 px-1 tabular-nums ${look}`}
        onClick={async () => {
          const { name, unit_price: price } = line
          const typed = await till.ask('quantity', { name, price, unit, typed: picked })
          // An empty answer or a 0 leaves the pick as it was; dropping the line is done by its
          // tile.
          if (typed) onPick(typed)
        }}
      >
        {quantityText(picked, unit)}
      </Button>
    )
  }
  // With a single one left there is nothing to step through, and the tile alone decides.
  if (leftOf(line) === 1) {
    return <output className={`text-center font-semibold text-lg tabular-nums ${look}`}>1</output>
  }
  // The stepper stays between 1 and what is left, so neither button can drop the line or refund
  // more than remains.
  return (
    <div className={`flex w-30 items-center ${look}`}>
      <Button
        variant="outline"
        aria-label={`One ${line.name} less`}
        className="size-11 px-0"
        disabled={picked <= 1}
        onClick={() => onPick(picked - 1)}
      >
        <Minus />
      </Button>
      <output className="flex-1 text-center font-semibold text-lg tabular-nums">{picked}</output>
      <Button
        variant="outline"
        aria-label={`One ${line.name} more`}
        className="size-11 px-0"
        disabled={picked >= leftOf(line)}
        onClick={() => onPick(picked + 1)}
      >
        <Plus />
      </Button>
    </div>
  )
}

interface UnitsProps {
  product: ReturnedUnits
  chosen: ReadonlySet<string>
  onChoose: (units: ReadonlySet<string>) => void
}

function Units({ product: { name, needed, units }, chosen, onChoose }: UnitsProps) {
  // The chosen set spans the units of several products, so this counts just those of this one.
  // With a, b and c chosen and only a and b belonging here, the heading says 2.
  const count = units.filter(({ id }) => chosen.has(id)).length
  return (
    <section aria-label={`Which ${name} came back?`} className="grid gap-1">
      <h3 className="font-medium">
        Which {name} came back? <span className="tabular-nums">{`${count} of ${needed}`}</span>
      </h3>
      {units.map((unit) => {
        const isChosen = chosen.has(unit.id)
        return (
          <ChoiceTile
            key={unit.id}
            icon={Hash}
            isChosen={isChosen}
            onClick={() => {
              // A copy, because the set belongs to the parent and is read-only here, and the units
              // chosen for other products must stay in it.
              const others = new Set(chosen)
              // A single one is chosen by its own tap, whatever was chosen before.
              if (!isChosen && needed === 1) for (const { id } of units) others.delete(id)
              // With one needed and a chosen, a tap on b removes a above and adds b here, so the
              // count stays 1. A tap on a itself takes it out and leaves 0.
              if (isChosen) others.delete(unit.id)
              else others.add(unit.id)
              onChoose(others)
            }}
          >
            {labelOf(unit)}
          </ChoiceTile>
        )
      })}
    </section>
  )
}

/**
 * Nothing can be picked here. The sale's is_historical_capture flag decides whether the missing
 * lines are explained as intended or shown as a warning; the amount is given in both cases.
 */
function LostLines({ sale }: { sale: RefundableSale }) {
  // There are no lines to pick from, so the amount is asked for with empty picks and shown as that
  // of the full sale.
  const amount = money(refundAmount(sale, {}))
  return (
    <div className="grid gap-3">
      {sale.sale.is_historical_capture ? (
        <Alert title="Historical Day Capture (totals-only)">
          This sale was booked as a day-totals record from the Historical Day Capture wizard. It never had
          individual line items and cannot be refunded item-by-item — that is by design. Use a voucher or a
          full-amount cash/card refund below.
        </Alert>
      ) : (
        <Alert variant="warning" title="Orphaned offline sale — line items missing">
          This sale synced from an offline terminal but the line items didn't reach the server (older client
          with a sync bug now patched). You can still refund the full sale below. An admin can attempt to
          reattach the missing items from the originating terminal via /admin/sale-integrity.
        </Alert>
      )}
      <p className="font-semibold text-lg">✓ Refund full sale ({amount})</p>
    </div>
  )
}
