import type { Clock } from './clock'

/*
 * What waiters do to open orders, as they would tell it themselves. Where two of them change one order at the same time,
 * or the power goes, nobody can say what became of a change: it may have come to nothing.
 */

/** One line that somebody rang up. Its mark stands in every row and on every paper of it. */
export interface Dish {
  mark: string
  changes: Change[]
  /** How many a till without a line may have told the kitchen of, where another till did so too. */
  toldBlindly: number
  /** It stood on a till that lost its power, and may have been on its way to the kitchen just then. */
  isCutOff?: true
}

/** What a till has done to an order as it had read it at `at`. The backend had heard of it at `landed`. */
interface Deed {
  till: number
  at: number
  landed: number
}

interface Change extends Deed {
  by: number
  /** When it was tapped, however long ago the order had been read. */
  madeAt: number
  isForgotten: boolean
}

/** An order was paid or closed. */
interface Settlement extends Deed {
  dishes: Dish[]
}

export interface RungUp {
  dishes: Dish[]
  settlements: Settlement[]
}

/** The part of one till. */
export function notesOf(till: number, { dishes, settlements }: RungUp, clock: Clock) {
  const deed = (at = clock.now()): Deed => ({ till, at, landed: Number.POSITIVE_INFINITY })
  const isOpen = (each: Deed) => each.till === till && each.landed === Number.POSITIVE_INFINITY
  const openChanges = () => dishes.flatMap(({ changes }) => changes.filter(isOpen))
  return {
    noteChange: (dish: Dish, by: number, readAt: number) =>
      void dish.changes.push({ ...deed(readAt), by, madeAt: clock.now(), isForgotten: false }),
    noteSettled: (settled: readonly Dish[], readAt?: number) =>
      void settlements.push({ ...deed(readAt), dishes: [...settled] }),
    /** What stood on the screen went with it. */
    noteForgotten() {
      for (const change of openChanges()) change.isForgotten = true
    },
    /** The disk is as it was at some moment since then: goods that were taken off again stand on the screen once more. */
    noteTurnedBack(since: number) {
      for (const { changes } of dishes) {
        if (sum(changes) !== 0) continue
        for (const change of changes)
          if (change.till === till && change.madeAt >= since) change.isForgotten = true
      }
    },
    noteLanded() {
      for (const open of [...openChanges(), ...settlements.filter(isOpen)]) open.landed = clock.now()
    },
  }
}

const sum = (changes: readonly Change[]) => changes.reduce((total, { by }) => total + by, 0)

/** How many of a dish must stand in the books. */
export function quantityOf(dish: Dish, { settlements }: RungUp): { least: number; most: number } {
  const overlaps = (one: Deed, other: Deed) =>
    other.till !== one.till && other.at < one.landed && one.at < other.landed
  // Two who take the same goods off take them off once.
  const isLate = (change: Change) =>
    dish.changes.some((other) => other.by < 0 && overlaps(change, other)) ||
    settlements.some((other) => other.dishes.includes(dish) && overlaps(change, other))
  // What is added to an order that another till has settled becomes the table's next one.
  const unsure = dish.changes.filter((change) => change.isForgotten || (change.by < 0 && isLate(change)))
  const sure = sum(dish.changes.filter((change) => !unsure.includes(change)))
  return {
    least: sure + sum(unsure.filter(({ by }) => by < 0)),
    most: sure + sum(unsure.filter(({ by }) => by > 0)),
  }
}
