import { backendNow } from '@/shared/backendClock'
import type { BadgeVariant } from '@/ui/figures/Badge'

/** What the legend of the floor explains, in its order. */
export const TABLE_STATUS_LABELS = {
  available: 'Available',
  seated: 'Seated',
  ordered: 'Ordered',
  in_kitchen: 'In Kitchen',
  ready: 'Ready',
  served: 'Served',
} as const

const secondsSince = (seatedAt: string) =>
  Math.max(0, Math.floor((backendNow().getTime() - Date.parse(seatedAt)) / 1000))
const twoDigits = (number: number) => String(number).padStart(2, '0')

/** "1h15m", or "0:45" within the first hour. */
export function formatSeatedTime(seatedAt: string): string {
  const seconds = secondsSince(seatedAt)
  const minutes = Math.floor(seconds / 60)
  return minutes >= 60
    ? `${Math.floor(minutes / 60)}h${twoDigits(minutes % 60)}m`
    : `${minutes}:${twoDigits(seconds % 60)}`
}

/** Guests who have sat for long are seen from afar. */
export function seatedBadgeVariant(seatedAt: string): BadgeVariant {
  const minutes = Math.floor(secondsSince(seatedAt) / 60)
  if (minutes > 60) return 'destructive'
  return minutes > 30 ? 'default' : 'secondary'
}
