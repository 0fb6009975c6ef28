import type { BadgeVariant } from '@/ui/Badge'

interface TableStatusStyle {
  label: string
  /** Background, border and text. */
  className: string
}

/** The legend of the floor shows the first six. */
export const TABLE_STATUS_STYLES = {
  available: { label: 'Available', className: 'border-success/40 bg-success/10 text-success' },
  seated: {
    label: 'Seated',
    className: 'border-blue-500/40 bg-blue-500/10 text-blue-700 dark:text-blue-300',
  },
  ordered: {
    label: 'Ordered',
    className: 'border-indigo-500/40 bg-indigo-500/10 text-indigo-700 dark:text-indigo-300',
  },
  in_kitchen: {
    label: 'In Kitchen',
    className: 'border-orange-500/40 bg-orange-500/10 text-orange-700 dark:text-orange-300',
  },
  ready: {
    label: 'Ready',
    className: 'border-emerald-500/40 bg-emerald-500/10 text-emerald-700 dark:text-emerald-300',
  },
  served: {
    label: 'Served',
    className: 'border-teal-500/40 bg-teal-500/10 text-teal-700 dark:text-teal-300',
  },
  bill_requested: {
    label: 'Bill Req.',
    className: 'border-purple-500/40 bg-purple-500/10 text-purple-700 dark:text-purple-300',
  },
  occupied: { label: 'Occupied', className: 'border-destructive/40 bg-destructive/10 text-destructive' },
  closed: { label: 'Closed', className: 'border-border bg-muted text-muted-foreground' },
  reserved: { label: 'Reserved', className: 'border-warning/40 bg-warning/10 text-warning' },
  cleaning: { label: 'Cleaning', className: 'border-border bg-muted text-muted-foreground' },
} as const satisfies Record<string, TableStatusStyle>

export const tableStatusStyle = (status: string | null | undefined): TableStatusStyle =>
  status && Object.hasOwn(TABLE_STATUS_STYLES, status)
    ? TABLE_STATUS_STYLES[status as keyof typeof TABLE_STATUS_STYLES]
    : TABLE_STATUS_STYLES.available

const secondsSince = (seatedAt: string) => Math.max(0, Math.floor((Date.now() - Date.parse(seatedAt)) / 1000))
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
