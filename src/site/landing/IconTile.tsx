/*
 * Draws a white icon on a small rounded square with a gradient. It is hidden from screen readers,
 * so the text beside it must carry the meaning.
 */
import type { LucideIcon } from 'lucide-react'
import { cn } from '@/ui/cn'

interface IconTileProps {
  icon: LucideIcon
  /** The classes of its gradient. */
  color: string
  className?: string
}

export function IconTile({ icon: Icon, color, className }: IconTileProps) {
  return (
    <span
      aria-hidden
      className={cn(
        'grid size-11 shrink-0 place-items-center rounded-lg bg-linear-to-br text-white',
        color,
        className,
      )}
    >
      <Icon className="size-5.5" />
    </span>
  )
}
