import type { CSSProperties } from 'react'

/** A tile in any colour that somebody chose, with text on it that can be read: the theme's own sums do both. */
export const filledWith = (colour: string): CSSProperties => ({
  backgroundColor: `color(from ${colour} var(--as-fill))`,
  color: `color(from ${colour} var(--as-text-on-fill))`,
})

/** The same colour dark or pale enough for text and icons on the page. */
export const inkOf = (colour: string): string =>
  `oklch(from color-mix(in xyz-d65, color(from ${colour} var(--as-middle)) 74%, var(--far-side)) l calc(c * var(--regain)) h)`
