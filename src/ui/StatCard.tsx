import { CircleHelp, type LucideIcon } from 'lucide-react'
import type { KeyboardEvent, ReactNode } from 'react'
import { Card } from '@/ui/Card'
import { cn } from '@/ui/cn'
import { Tooltip } from '@/ui/Tooltip'

export const STAT_CARD_TONES = {
  primary: 'bg-primary/10 text-primary',
  success: 'bg-success/10 text-success',
  warning: 'bg-warning/15 text-warning',
  info: 'bg-info/10 text-info',
  destructive: 'bg-destructive/10 text-destructive',
}

type Trend = { value: number; label?: string }

type StatCardProps = {
  label: string
  value: ReactNode
  sub?: string
  icon: LucideIcon
  color?: keyof typeof STAT_CARD_TONES
  trend?: Trend
  onClick?: () => void
  tooltip?: string
  className?: string
}

export function trendToneClass(value: number): string {
  return value >= 0 ? 'text-success' : 'text-destructive'
}

function TrendLine({ trend }: { trend: Trend }) {
  return (
    <p className={cn('truncate text-xs tabular-nums', trendToneClass(trend.value))}>
      {trend.value >= 0 ? '↑' : '↓'} {Math.abs(trend.value).toFixed(1)}%{' '}
      {trend.label && <span className="ml-0.5 text-muted-foreground">{trend.label}</span>}
    </p>
  )
}

export function StatCard(props: StatCardProps) {
  const { label, value, sub, icon: Icon, color = 'primary', trend, onClick, tooltip, className } = props
  const control = onClick && {
    role: 'button',
    tabIndex: 0,
    onClick,
    onKeyDown: (event: KeyboardEvent) => {
      if (event.key !== 'Enter' && event.key !== ' ') return
      event.preventDefault()
      onClick()
    },
  }
  const card = (
    <Card
      {...control}
      className={cn(
        'p-4',
        onClick && 'focus-ring hover:border-primary/50',
        (onClick || tooltip) && 'cursor-pointer',
        className,
      )}
    >
      <div className="flex items-center gap-1 text-muted-foreground text-sm">
        <span className="truncate">{label}</span>
        {tooltip && <CircleHelp role="img" aria-label={tooltip} className="size-3.5 shrink-0" />}
        <span
          className={cn(
            'ml-auto flex size-8 shrink-0 items-center justify-center rounded-md',
            STAT_CARD_TONES[color],
          )}
        >
          <Icon aria-hidden="true" className="size-4" />
        </span>
      </div>
      {/* Never cut short: half an amount reads like another amount. */}
      <div className="mt-1 break-words font-semibold text-xl tabular-nums leading-7 sm:text-2xl sm:leading-8">
        {value}
      </div>
      {trend ? (
        <TrendLine trend={trend} />
      ) : (
        sub && <p className="truncate text-muted-foreground text-xs">{sub}</p>
      )}
    </Card>
  )
  return tooltip ? (
    <Tooltip content={tooltip} delayDuration={200} side="top">
      {card}
    </Tooltip>
  ) : (
    card
  )
}
