/*
 * Lays out labelled amounts in a grid and colours a difference by whether it matters. A tile takes
 * any node as its value, so a coloured difference can stand in one.
 */
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { difference, isOff } from './dayEndFigures'

interface Tile {
  /**
   * Also the React key, so no two tiles of one grid may share it.
   */
  label: string
  value: ReactNode
  sub?: string
}

/** Amounts that are compared with each other, side by side. */
export function Tiles({ tiles, className }: { tiles: readonly Tile[]; className?: string }) {
  // On the narrowest screens an odd last tile spans both columns: of 5 tiles, the fifth fills the
  // third row.
  return (
    <dl
      className={cn(
        'grid grid-cols-2 gap-2 sm:grid-cols-3 sm:gap-3 max-sm:[&>:last-child:nth-child(odd)]:col-span-2',
        className,
      )}
    >
      {tiles.map(({ label, value, sub }) => (
        <div key={label} className="min-w-0 rounded-md border px-3 py-2 till:bg-muted/50">
          <dt className="text-muted-foreground text-xs till:text-sm">{label}</dt>
          <dd className="font-semibold text-base tabular-nums till:text-lg">{value}</dd>
          {sub && <dd className="text-muted-foreground text-xs tabular-nums till:text-sm">{sub}</dd>}
        </div>
      ))}
    </dl>
  )
}

/** Green is what agrees. */
export function Variance({ amount }: { amount: number }) {
  // `isOff` alone decides what still counts as agreeing.
  return <span className={isOff(amount) ? 'text-destructive' : 'text-success'}>{difference(amount)}</span>
}
