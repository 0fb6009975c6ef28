import { Info, type LucideIcon } from 'lucide-react'
import type { CSSProperties, ReactNode } from 'react'
import { Link } from 'react-router'
import { cn } from '@/ui/cn'
import { TINTED, type Tone } from '@/ui/figures/tones'
import { Tooltip } from '@/ui/layers/Tooltip'

const HINT_DELAY_MS = 200

export type StatCardProps = {
  label: string
  value: ReactNode
  /** What the value is measured against. A figure without it, or a trend, doesn't inform. */
  sub?: ReactNode
  /** In per cent. It stands in place of `sub`. */
  trend?: { value: number; label?: string }
  icon?: LucideIcon
  /** Of the icon. */
  color?: Tone
  /** How the value is worked out. */
  tooltip?: string
  /** The page that shows what was counted. */
  to?: string
  /** Where it is shown on the same page. */
  onClick?: () => void
}

/** All of the card leads on, and its name alone is read out. */
const WHOLE_CARD =
  'truncate text-left underline-offset-4 after:absolute after:inset-0 after:rounded-lg hover:text-foreground focus-visible:after:outline-2 focus-visible:after:outline-ring focus-visible:outline-none'

export function StatName({ label, to, onClick }: Pick<StatCardProps, 'label' | 'to' | 'onClick'>) {
  if (to) {
    return (
      <Link to={to} className={WHOLE_CARD}>
        {label}
      </Link>
    )
  }
  if (!onClick) return <span className="truncate">{label}</span>
  return (
    <button type="button" onClick={onClick} className={WHOLE_CARD}>
      {label}
    </button>
  )
}

/** A card with one figure. Several stand side by side in a `StatRow`. */
export function StatCard(props: StatCardProps) {
  const { label, value, sub, trend, icon: Icon, color = 'primary', tooltip, to, onClick } = props
  return (
    <div
      className={cn(
        'relative min-w-0 rounded-lg border bg-card p-3 shadow-card',
        (to || onClick) && 'hover:border-mark',
      )}
    >
      <dt className="flex min-h-6 items-center gap-1 text-muted-foreground max-sm:text-xs sm:min-h-7 sm:gap-1.5">
        <StatName label={label} to={to} onClick={onClick} />
        {tooltip && <Hint label={label} text={tooltip} isAlone={!to && !onClick} />}
        {Icon && (
          <span
            aria-hidden
            className={cn(
              'ml-auto grid size-6 shrink-0 place-items-center rounded-md sm:size-7',
              // Two stand side by side on a phone, and a name has room for one thing behind it.
              tooltip && 'max-sm:hidden',
              TINTED[color],
            )}
          >
            <Icon className="size-4" />
          </span>
        )}
      </dt>
      <dd className="@container">
        {/* Never cut short: half an amount reads like another amount. So one in millions is written smaller. */}
        <div
          style={{ '--letters': typeof value === 'string' ? value.length : 1 } as CSSProperties}
          className={cn(
            'wrap-anywhere font-semibold tabular-nums leading-8 tracking-[-0.02em]',
            'text-[length:max(0.875rem,min(var(--figure),calc(100cqi/var(--letters)/0.68)))]',
            '[--figure:1.25rem] sm:[--figure:1.5rem] lg:max-xl:[--figure:1.25rem]',
          )}
        >
          {value}
        </div>
        {trend ? (
          <Trend {...trend} />
        ) : (
          sub && <p className="text-muted-foreground text-xs tabular-nums">{sub}</p>
        )}
      </dd>
    </div>
  )
}

function Trend({ value, label }: NonNullable<StatCardProps['trend']>) {
  const isUp = value >= 0
  return (
    <p className="text-xs tabular-nums">
      <span className={cn('font-medium', isUp ? 'text-success' : 'text-destructive')}>
        {`${isUp ? '↑' : '↓'} ${Math.abs(value).toFixed(1)}%`}
      </span>
      {label && <span className="ml-1.5 text-muted-foreground">{label}</span>}
    </p>
  )
}

/** Where the card leads nowhere, it is opened from anywhere on it. */
function Hint({ label, text, isAlone }: { label: string; text: string; isAlone: boolean }) {
  return (
    <Tooltip content={text} delayDuration={HINT_DELAY_MS}>
      <button
        type="button"
        aria-label={`About ${label}`}
        className={cn(
          'shrink-0 rounded-sm outline-none focus-visible:outline-2 focus-visible:outline-ring',
          isAlone ? 'after:absolute after:inset-0' : 'relative z-1',
        )}
      >
        <Info aria-hidden className="size-3.5" />
      </button>
    </Tooltip>
  )
}

type StatRowProps = {
  /** On a wide screen. By itself as many as leave no gap, four at most. */
  columns?: 5
  children: ReactNode
}

export function StatRow({ columns, children }: StatRowProps) {
  return (
    <dl
      className={cn(
        'grid grid-cols-2 gap-2 sm:gap-3 max-lg:[&>:last-child:nth-child(odd)]:col-span-2',
        // A line by itself on a phone has its figure beside its name.
        'max-sm:*:last:odd:flex max-sm:*:last:odd:items-center max-sm:*:last:odd:justify-between max-sm:*:last:odd:gap-3 max-sm:*:last:odd:text-right max-sm:*:last:odd:py-2',
        'max-sm:*:last:odd:[&>dd]:flex-1',
        columns
          ? 'lg:grid-cols-5 xl:max-2xl:[&_dd>div]:[--figure:1.25rem]'
          : 'lg:grid-cols-4 lg:has-[>:last-child:nth-child(2)]:grid-cols-2 lg:has-[>:last-child:nth-child(3n)]:grid-cols-3 lg:has-[>:last-child:nth-child(5)]:grid-cols-5',
      )}
    >
      {children}
    </dl>
  )
}
