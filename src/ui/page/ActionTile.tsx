import type { LucideIcon } from 'lucide-react'
import { Link } from 'react-router'
import { cn } from '@/ui/cn'

const VARIANTS = {
  default: 'text-muted-foreground hover:border-primary/40 hover:bg-primary/8 hover:text-primary',
  primary: 'border-primary/25 bg-primary/8 text-primary hover:bg-primary/15',
  success: 'text-muted-foreground hover:border-success/40 hover:bg-success/10 hover:text-success',
  warning: 'text-muted-foreground hover:border-warning/40 hover:bg-warning/12 hover:text-warning',
}

type ActionTileProps = {
  icon: LucideIcon
  label: string
  variant?: keyof typeof VARIANTS
  className?: string
} & ({ to: string; onClick?: undefined } | { to?: undefined; onClick: () => void })

/** What people come to a page for, one tap away. */
export function ActionTile({
  icon: Icon,
  label,
  variant = 'default',
  className,
  to,
  onClick,
}: ActionTileProps) {
  const look = cn(
    'pressable focus-ring flex min-h-20 min-w-0 flex-col items-center justify-center gap-2 rounded-lg border bg-card px-2 py-3 text-center shadow-card',
    VARIANTS[variant],
    className,
  )
  const content = (
    <>
      <Icon aria-hidden className="size-5 shrink-0" />
      <span className="font-medium text-xs">{label}</span>
    </>
  )
  return to === undefined ? (
    <button type="button" className={look} onClick={onClick}>
      {content}
    </button>
  ) : (
    <Link to={to} className={look}>
      {content}
    </Link>
  )
}
