import type { LucideIcon } from 'lucide-react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'

export const ACTION_TILE_VARIANTS = {
  default: 'text-muted-foreground hover:border-primary/40 hover:bg-primary/10 hover:text-primary',
  primary: 'border-primary/30 bg-primary/10 text-primary hover:bg-primary/20',
  success: 'text-muted-foreground hover:border-success/40 hover:bg-success/10 hover:text-success',
  warning: 'text-muted-foreground hover:border-warning/40 hover:bg-warning/15 hover:text-warning',
}

type ActionTileProps = {
  icon: LucideIcon
  label: string
  onClick?: () => void
  variant?: keyof typeof ACTION_TILE_VARIANTS
  className?: string
}

export function ActionTile({ icon: Icon, label, onClick, variant = 'default', className }: ActionTileProps) {
  return (
    <Button
      variant="outline"
      onClick={onClick}
      className={cn(
        'aspect-square h-auto min-h-22 flex-col whitespace-normal border-border bg-card p-2 text-xs [&_svg]:size-6',
        ACTION_TILE_VARIANTS[variant],
        className,
      )}
    >
      <Icon aria-hidden="true" strokeWidth={1.75} />
      {label}
    </Button>
  )
}
