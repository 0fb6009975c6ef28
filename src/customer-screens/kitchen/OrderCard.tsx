/*
 * Draws one order as a card: a header that stays in view, taken from the sale of the first line,
 * and below it a row for each line. The caller hands in one moment as `now`, and both the header
 * and the rows judge lateness by it. Nothing is stored here. A button passes its line and the
 * wanted status to `onBump`, and the row looks different only once new lines come in as props.
 */
import { X } from 'lucide-react'
import { capitalised } from '@/shared/capitals'
import { clockTime } from '@/shared/clockTime'
import type { KitchenBump } from '@/shared/kitchenMove'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { ageMinutes, dishOf, isOverdue, isStale, type KitchenBoardItem } from './kitchenLines'

interface OrderCardProps {
  /**
   * Must hold at least one line, and all of them from the same order: the header reads the sale of
   * the first line alone, and an empty list throws there.
   */
  lines: readonly KitchenBoardItem[]
  now: number
  /**
   * Offers "Start Preparing" on a pending line and "Complete" on one in preparation. A row says
   * that it is read-only when `canCancel` is missing too.
   */
  canBump: boolean
  /**
   * Counts only for a line in preparation, as a pending one has no cancel button.
   */
  canCancel: boolean
  /** The line whose change is under way. */
  changingId?: string
  /**
   * Gets 'preparing' from a pending line, and 'ready' or 'cancelled' from one in preparation.
   */
  onBump: (line: KitchenBoardItem, bump: KitchenBump) => void
}

/** Read from two metres and hit with a wet hand: dishes stand 30 px high, buttons 56. */
export function OrderCard({ lines, now, ...line }: OrderCardProps) {
  // The number is cut after its last dash: 'A-12' gives a small 'A-' over a large '12'. Without a
  // dash `end` is 0 and all of it stands large, and without a number the card says 'No Order #'.
  const { order_number: number, table_number: table, order_type: type, is_sandbox } = lines[0]!.sales
  // One overdue line is enough to colour the whole header. The rows ask `isStale` instead for
  // their own "overdue" text, so the two need not show together.
  const isLate = lines.some((line) => isOverdue(line, now))
  // Only its end tells one order from the next.
  const end = (number?.lastIndexOf('-') ?? -1) + 1
  const kind = type ? capitalised(type) : 'Unknown'
  return (
    <article className="overflow-clip rounded-md bg-card">
      <header
        className={cn(
          // Whose dishes these are is to be seen at the end of a long order too.
          'sticky -top-3 z-10 flex flex-wrap items-end justify-between gap-x-2 border-b bg-card px-4 py-2.5',
          isLate && 'border-transparent bg-destructive text-destructive-foreground',
        )}
      >
        <h2 className="max-w-full shrink-0 break-words font-semibold text-4xl tabular-nums leading-9 tracking-tight">
          <span className="block font-normal text-base leading-5 tracking-normal">
            {number?.slice(0, end)}
          </span>
          {number?.slice(end) || 'No Order #'}
          {is_sandbox && (
            <Badge
              variant="outline"
              className="ml-2 border-current align-middle text-inherit text-xl tracking-normal"
            >
              TEST
            </Badge>
          )}
        </h2>
        <p className="ml-auto min-w-0 break-words text-right font-semibold text-3xl leading-9">
          <span className={cn('block', table && 'font-normal text-base leading-5')}>{kind}</span>
          {table && `Table: ${table}`}
        </p>
      </header>
      <ul className="divide-y divide-hairline">
        {lines.map((item) => (
          <Line key={item.id} item={item} now={now} {...line} />
        ))}
      </ul>
    </article>
  )
}

/**
 * Takes over what the card gets, apart from its lines, so a prop added to the card reaches the
 * rows through the spread `line` without being named there.
 */
type LineProps = Omit<OrderCardProps, 'lines'> & { item: KitchenBoardItem }

/**
 * The status decides which buttons a row has. A line that is neither pending nor in preparation
 * shows its badge and time, but no button.
 */
function Line({ item, now, canBump, canCancel, changingId, onBump }: LineProps) {
  const { name, added, left, special, notes } = dishOf(item)
  // Locks the buttons of this one line while its change is under way; the other lines of the card
  // can still be hit.
  const isChanging = changingId === item.id
  return (
    <li className="grid gap-2 px-4 py-3">
      <div className="break-words text-2xl leading-8">
        <p className="font-semibold text-[1.875rem] leading-9 tracking-tight">
          {item.quantity}x {name}
        </p>
        {item.is_taken_off && <p className="font-semibold text-destructive">Taken off the order</p>}
        {added.map((extra) => (
          <p key={extra}>+ {extra}</p>
        ))}
        {left.map((ingredient) => (
          <p key={ingredient} className="font-semibold">
            − No {ingredient}
          </p>
        ))}
        {special && <p>★ {special}</p>}
        {notes.length > 0 && <p className="whitespace-pre-line">Note: {notes.join('\n')}</p>}
      </div>
      <div className="flex items-center gap-2">
        <p className="mr-auto text-lg text-muted-foreground tabular-nums leading-6">
          <Badge
            variant={
              item.status === 'pending' ? 'warning' : item.status === 'preparing' ? 'info' : 'secondary'
            }
            className="mb-0.5 rounded-md px-2 text-base"
          >
            {item.status}
          </Badge>
          <br />
          {clockTime(item.created_at)}
          {isStale(item, now) && (
            <span className="block font-semibold text-destructive motion-safe:animate-pulse">
              {ageMinutes(item, now)}m overdue
            </span>
          )}
        </p>
        {!canBump && !canCancel && (
          <p className="text-base text-muted-foreground">Read-only — no bump/cancel permission</p>
        )}
        {item.status === 'pending' && canBump && (
          <Button
            variant="outline"
            className="h-14 text-xl"
            disabled={isChanging}
            onClick={() => onBump(item, 'preparing')}
          >
            Start Preparing
          </Button>
        )}
        {item.status === 'preparing' && canCancel && (
          <Button
            variant="destructive"
            className="size-14 px-0"
            aria-label="Cancel"
            disabled={isChanging}
            onClick={() => onBump(item, 'cancelled')}
          >
            <X aria-hidden className="size-6!" />
          </Button>
        )}
        {item.status === 'preparing' && canBump && (
          <Button className="h-14 text-xl" disabled={isChanging} onClick={() => onBump(item, 'ready')}>
            Complete
          </Button>
        )}
      </div>
    </li>
  )
}
