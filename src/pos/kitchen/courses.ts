/*
 * Groups cart lines by course and tells whether each group has gone to the kitchen in full. A line
 * without a course counts towards course 1.
 */
import { unsentLines } from '@/sale/cart/cart'
import type { CartLine } from '@/sale/cart/cartLine'
import type { Till } from '../till/till'

export const COURSES = [1, 2, 3, 4, 5] as const

export const courseOf = ({ course = 1 }: Pick<CartLine, 'course'>) => course

export interface Course {
  number: number
  lines: CartLine[]
  /** The kitchen knows of all of it. */
  isSent: boolean
}

export const isSent = (lines: readonly CartLine[]) => unsentLines(lines).length === 0

/**
 * Courses without lines are left out: lines in 1 and 3 give two entries, in the order of
 * `COURSES`.
 */
export function coursesOf(cart: readonly CartLine[]): Course[] {
  return COURSES.flatMap((number) => {
    const lines = cart.filter((line) => courseOf(line) === number)
    return lines.length > 0 ? [{ number, lines, isSent: isSent(lines) }] : []
  })
}

export function setCourse(till: Till, key: string, course: number): void {
  till.cart.setCart((cart) => cart.map((line) => (line.key === key ? { ...line, course } : line)))
}
