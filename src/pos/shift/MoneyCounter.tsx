/*
 * Draws a grid of denominations beside a number pad and turns what is typed into a count per
 * denomination. The count belongs to the caller and comes back in as a prop; only the active
 * denomination and the digits typed for it are kept here. Taps on the pad and keys of a keyboard
 * meet in one function, which writes the typed number under the active denomination and hands the
 * whole new count up. Moving to another denomination starts a new number but leaves the quantity
 * that stands there.
 */
import { Fragment, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { PinKeypad, typeOnKeypad } from '@/device/staff/PinKeypad'
import { openCashDrawer } from '@/printing/drawer/openCashDrawer'
import { failureText } from '@/shared/failures/failures'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { notify } from '@/ui/layers/toast'
import { CLOSED_DRAWER_HELP } from '../quick/cashDrawer'
import { type CashCount, type Denomination, FLOAT_DENOMINATIONS } from './openShift'

/**
 * The pad and the keyboard get the same limit, so neither can type a longer number than the other.
 */
const LONGEST_COUNT = 5
/**
 * In rand, and it belongs to the notes itself: 10 is a note, 5 is a coin.
 */
const SMALLEST_NOTE = 10

interface MoneyCounterProps {
  /**
   * Quantities by denomination value. A value that is missing is shown as 0.
   */
  count: CashCount
  /**
   * Gets the complete count with one quantity replaced, not the difference.
   */
  onChange: (count: CashCount) => void
  disabled: boolean
  /**
   * Must not be empty, as the first one is active at the start. Keep the same objects between
   * renders: the active one is found by identity, so with fresh copies no tile would be marked,
   * and Next would go back to the first each time.
   */
  denominations?: readonly Denomination[]
  /** What is counted. Notes and coins then stand under names of their own. */
  title?: string
  /** Stands below the pad: what the count is for. */
  children: ReactNode
  /**
   * Stands below the notes and coins. The counter then fills the height that it is given, and scrolls at the left alone:
   * what is below the pad stays in sight.
   */
  more?: ReactNode
}

/**
 * Notes and coins are counted from the largest down: a number, Enter, the next number. The pad stays where it is, so
 * that a whole drawer is counted without a menu to open or to close.
 */
export function MoneyCounter({
  count,
  onChange,
  disabled,
  denominations = FLOAT_DENOMINATIONS,
  title,
  children,
  more,
}: MoneyCounterProps) {
  // Needed only to learn which dialog, if any, the counter stands in.
  const counter = useRef<HTMLDivElement>(null)
  const [active, setActive] = useState(denominations[0]!)
  // Empty when a row has just been chosen: the first digit then begins a new number.
  const [typed, setTyped] = useState('')

  // Leaves the count alone: passing over a row that holds 7 keeps the 7 until something is typed.
  function choose(denomination: Denomination) {
    setActive(denomination)
    setTyped('')
  }

  // The typed text replaces the quantity and is not added to it: 1 and then 2 gives first 1, then
  // 12. An empty text becomes 0, as Number('') is 0.
  function type(text: string) {
    setTyped(text)
    onChange({ ...count, [active.value]: Number(text) })
  }

  // Goes round at both ends. The length is added because % keeps the minus sign: one step back
  // from the first of 11 is (0 - 1 + 11) % 11 = 10, the last.
  const step = (by: 1 | -1) => {
    const { length } = denominations
    choose(denominations[(denominations.indexOf(active) + by + length) % length]!)
  }

  // An effect event sees the typed text, the active row and the count of the latest render,
  // although the listener is added once. A plain closure would go on writing into the count of the
  // first render.
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const target = event.target as Element
    // Keys meant for a text field, or for a dialog that the counter is not in, must not change the
    // count. With no dialog on either side both lookups give null, and the key is taken.
    const isElsewhere =
      target.closest('input, textarea') ||
      target.closest('[role="dialog"]') !== counter.current?.closest('[role="dialog"]')
    // Combinations such as Ctrl+1 stay with the browser.
    if (disabled || isElsewhere || event.ctrlKey || event.metaKey || event.altKey) return
    const text = typeOnKeypad(typed, event.key, LONGEST_COUNT)
    // On a focused button Enter has to press that button. Taken here, it would move to the next
    // row, and preventDefault would swallow the press.
    const isEnter = event.key === 'Enter' && !target.closest('button')
    // Compared with null, since an empty text is falsy but still a change to the number.
    if (text !== null) type(text)
    else if (isEnter || event.key === 'ArrowDown') step(1)
    else if (event.key === 'ArrowUp') step(-1)
    else return
    // Reached only by keys that were used above, so that an arrow does not scroll the page as
    // well. Other keys have returned and keep their usual effect.
    event.preventDefault()
  })
  // Listens on the window, so that counting needs no field to be focused first.
  useEffect(() => {
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [])

  const isNote = ({ value }: Denomination) => value >= SMALLEST_NOTE
  // Without a title there is one group, and its name serves as a key only: headings are drawn just
  // when there is a title.
  const groups = title
    ? [
        { name: 'Bank Notes', values: denominations.filter(isNote) },
        { name: 'Coins', values: denominations.filter((one) => !isNote(one)) },
      ]
    : [{ name: 'all', values: denominations }]

  return (
    <div
      ref={counter}
      className={cn(
        // On a hand-held till all of it scrolls over the pad.
        'grid gap-6 max-md:flex max-md:flex-col max-md:gap-4 md:grid-cols-[1fr_20rem] lg:grid-cols-[1fr_24rem]',
        'md:low:grid-cols-[1fr_13rem_16rem] md:low:gap-4 lg:low:grid-cols-[1fr_14rem_18rem]',
        more ? 'h-full min-h-0 max-md:overflow-y-auto md:*:min-h-0' : 'items-start max-md:items-stretch',
      )}
    >
      <section
        aria-labelledby="money"
        className={cn(
          'grid gap-2',
          more && 'auto-rows-max content-start md:overflow-y-auto md:overscroll-contain',
        )}
      >
        <div className="flex items-center justify-between gap-4">
          <h2 id="money" className="font-medium">
            {title ?? 'Money Counter (ZAR)'}
          </h2>
          <Button variant="outline" onClick={openDrawer}>
            Open Drawer
          </Button>
        </div>
        {groups.map(({ name, values }) => (
          <Fragment key={name}>
            {title && <h3 className="text-muted-foreground text-sm">{name}</h3>}
            <div
              className={cn(
                'grid gap-2 low:*:h-14 low:*:px-2 max-md:*:px-2',
                more
                  ? 'grid-cols-3 *:h-18 lg:grid-cols-4 lg:low:grid-cols-3'
                  : 'grid-cols-2 low:grid-cols-3 lg:grid-cols-3',
                title && 'xl:grid-cols-6 xl:*:px-2',
              )}
            >
              {values.map((denomination) => (
                <DenominationTile
                  key={denomination.value}
                  denomination={denomination}
                  quantity={count[denomination.value] ?? 0}
                  isActive={denomination === active}
                  disabled={disabled}
                  onChoose={() => choose(denomination)}
                />
              ))}
            </div>
          </Fragment>
        ))}
        {more}
      </section>
      {/* On a low screen what the count comes to stands beside the pad. */}
      <div className={cn('low:contents till:max-md:contents', more ? 'flex flex-col gap-3' : 'grid gap-3')}>
        <section
          aria-labelledby="count-pad"
          className="grid gap-2 till:max-md:sticky till:max-md:bottom-0 till:max-md:order-last till:max-md:border-t till:max-md:bg-card till:max-md:py-2"
        >
          <div className="flex items-center justify-between gap-4">
            <h2 id="count-pad" className="font-medium">
              {active.label} quantity:{' '}
              <span className="text-xl tabular-nums">{count[active.value] ?? 0}</span>
            </h2>
            <Button variant="outline" disabled={disabled} onClick={() => step(1)}>
              Next
            </Button>
          </div>
          <PinKeypad
            value={typed}
            maxLength={LONGEST_COUNT}
            disabled={disabled}
            onChange={type}
            className="max-md:*:h-12"
          />
        </section>
        <div className={cn('gap-3', more ? 'flex flex-col md:min-h-0 md:flex-1 md:overflow-y-auto' : 'grid')}>
          {children}
        </div>
      </div>
    </div>
  )
}

interface DenominationTileProps {
  denomination: Denomination
  quantity: number
  /**
   * Drawn as a pressed button, which also tells a screen reader where the next digits go.
   */
  isActive: boolean
  disabled: boolean
  onChoose: () => void
}

/**
 * Shows the quantity and what it is worth: three of 200 read 3 and the amount for 600. The label
 * for screen readers leaves out the worth.
 */
function DenominationTile({ denomination, quantity, isActive, disabled, onChoose }: DenominationTileProps) {
  const { value, label } = denomination
  return (
    <Button
      variant="outline"
      aria-pressed={isActive}
      aria-label={`${label}: ${quantity}`}
      disabled={disabled}
      onClick={onChoose}
      className="grid h-20 grid-cols-[1fr_auto] items-center gap-x-2 px-4 text-left"
    >
      <span className="grid">
        <span className="font-semibold text-lg">{label}</span>
        <span className="text-sm tabular-nums opacity-75">{money(value * quantity)}</span>
      </span>
      <span className={`text-2xl tabular-nums ${quantity === 0 ? 'opacity-75' : ''}`}>{quantity}</span>
    </Button>
  )
}

/**
 * Catches its own failure, because the click handler awaits nothing and a rejection would go
 * unheard. Counting does not depend on the outcome.
 */
async function openDrawer() {
  try {
    await openCashDrawer()
    notify.success('Drawer opened — count the cash')
  } catch (error) {
    notify.error(failureText(error, 'Could not open drawer. Check printer connection.'), {
      description: CLOSED_DRAWER_HELP,
    })
  }
}
