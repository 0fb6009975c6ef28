import { CircleAlert, Info, TriangleAlert } from 'lucide-react'
import { cn } from '@/ui/cn'
import { Badge, type BadgeVariant } from '@/ui/figures/Badge'

const RISKS: Record<string, { label: string; badge: BadgeVariant; className?: string }> = {
  critical: { label: 'Critical', badge: 'destructive' },
  high: { label: 'High', badge: 'warning' },
  medium: { label: 'Medium', badge: 'outline', className: 'border-warning/50 text-warning' },
  low: { label: 'Low', badge: 'secondary' },
}

export const RISK_LEVELS = Object.entries(RISKS).map(([value, { label }]) => ({ value, label }))

/** What isn't known by a newer backend's word is no reason for alarm. */
const riskOf = (level: string) => RISKS[level] ?? RISKS.low!

export function RiskBadge({ level }: { level: string }) {
  const { label, badge, className } = riskOf(level)
  return (
    <Badge variant={badge} className={className}>
      {label}
    </Badge>
  )
}

const ICONS: Record<string, [typeof Info, string]> = {
  critical: [CircleAlert, 'text-destructive'],
  high: [CircleAlert, 'text-destructive'],
  medium: [TriangleAlert, 'text-warning'],
}

export function RiskIcon({ level }: { level: string }) {
  const [Icon, colour] = ICONS[level] ?? [Info, 'text-muted-foreground']
  return <Icon aria-hidden className={cn('size-4 shrink-0', colour)} />
}
