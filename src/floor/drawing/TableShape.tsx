/*
 * Draws one table from its props alone: the chairs around it first, then the body with its name,
 * its guests, the waiter and whatever the caller puts inside. One colour, from the section or else
 * from the status, runs through chairs, border and background. The positions come from
 * layoutChairs and are measured from the corner of the body, so chairs lie outside the given width
 * and height.
 */
import { Users } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { layoutChairs, SEAT_SIZE } from './chairs'
import { isLongName, TableName } from './TableName'

const TABLE_STATUS_COLORS: Readonly<Record<string, string>> = {
  available: '#22c55e',
  seated: '#3b82f6',
  ordered: '#6366f1',
  in_kitchen: '#f97316',
  ready: '#10b981',
  served: '#14b8a6',
  bill_requested: '#a855f7',
  occupied: '#ef4444',
  reserved: '#eab308',
  cleaning: '#9ca3af',
  closed: '#6b7280',
}

/**
 * A missing or unknown status gets the green of a free table, so the result is never undefined.
 */
export const tableStatusColor = (status: string | null | undefined): string =>
  TABLE_STATUS_COLORS[status ?? ''] ?? TABLE_STATUS_COLORS.available!

interface TableShapeProps {
  tableNumber: string
  capacity: number
  shape: string
  width: number
  height: number
  status?: string | null
  /** "#3B82F6". The table then shows its section and not its status. */
  sectionColor?: string | null
  isSelected?: boolean
  guestCount?: number | null
  waiterName?: string | null
  children?: ReactNode
}

/**
 * A shape that isn't listed gets the rounded-lg of the body below, and layoutChairs seats it along
 * the sides, as it does for everything but "round".
 */
const CORNERS: Readonly<Record<string, string>> = { round: 'rounded-[50%]', rectangle: 'rounded-md' }

/** A table with its chairs, which stick out by 17 units on every side. */
export function TableShape(props: TableShapeProps) {
  const { tableNumber, capacity, shape, width, height, status, sectionColor, isSelected } = props
  const { guestCount, waiterName, children } = props
  // Chairs with an index below this number are filled: 3 guests at a table for 4 fill chairs 0, 1
  // and 2. With 5 guests all four are filled and the text reads 5/4.
  const guests = guestCount ?? 0
  // Must be a colour of six hex digits, because two more are appended for its opacity: #22c55e
  // with 12 is about 7% opaque, and a section's 20 about 13%.
  const colour = sectionColor || tableStatusColor(status)
  return (
    <div className="relative" style={{ width, height }}>
      {layoutChairs(capacity, shape, width, height).map(({ x, y, rotation }, chair) => (
        <div
          key={`${x} ${y}`}
          className="absolute"
          style={{ left: x, top: y, transform: `rotate(${rotation}deg)` }}
        >
          <ChairIcon size={SEAT_SIZE} color={colour} filled={chair < guests} />
        </div>
      ))}
      <div
        className={cn(
          'absolute inset-0 flex flex-col items-center justify-center border-2 text-foreground',
          CORNERS[shape] ?? 'rounded-lg',
          isSelected && 'shadow-popup outline-2 outline-primary outline-offset-2',
        )}
        style={{
          borderColor: colour,
          backgroundColor: `${colour}${sectionColor ? '20' : '12'}`,
          boxShadow: `inset 0 1px 6px ${colour}15`,
        }}
      >
        <TableName name={tableNumber} className="px-0.5" />
        <span className="flex items-center gap-1 text-[0.8125rem] tabular-nums leading-4">
          <Users aria-hidden className="size-3" />
          {guests > 0 ? `${guests}/${capacity}` : capacity}
        </span>
        {/* Under a long name there is room for one more line. */}
        <span
          className={cn('flex max-w-full items-center gap-x-0.5', !isLongName(tableNumber) && 'flex-col')}
        >
          {waiterName && (
            <span className="max-w-full truncate px-1 text-xs leading-3.5">{waiterName.split(' ')[0]}</span>
          )}
          {children}
        </span>
      </div>
    </div>
  )
}

/**
 * The narrow bar at the top is the back, which is why a rotation of 0 faces up. A free chair keeps
 * its outline and gets a paler fill of the same colour.
 */
function ChairIcon({ size, color, filled }: { size: number; color: string; filled: boolean }) {
  return (
    <svg aria-hidden width={size} height={size} viewBox="0 0 14 14" stroke={color} className="block">
      <rect x="1.5" y="5" width="11" height="8" rx="2" fill={filled ? color : `${color}30`} />
      <rect x="1" y="1" width="12" height="3.5" rx="1.5" fill={filled ? color : `${color}20`} />
    </svg>
  )
}
