/*
 * Draws a member's tier as a badge, with an icon and colours looked up by the tier's name.
 */
import { Award, Crown, type LucideIcon, Medal, Trophy } from 'lucide-react'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'

/**
 * Keys must match the stored tier exactly, in lower case; the capital letter on screen comes from
 * CSS.
 */
const TIERS: Record<string, { icon: LucideIcon; look: string }> = {
  bronze: { icon: Award, look: 'bg-orange-100 text-orange-800 dark:bg-orange-950 dark:text-orange-200' },
  silver: { icon: Medal, look: 'bg-slate-200 text-slate-700 dark:bg-slate-800 dark:text-slate-200' },
  gold: { icon: Trophy, look: 'bg-yellow-100 text-yellow-800 dark:bg-yellow-950 dark:text-yellow-200' },
  platinum: { icon: Crown, look: 'bg-purple-100 text-purple-800 dark:bg-purple-950 dark:text-purple-200' },
}

/** The tier that a member has reached, by its colour and sign. */
export function TierBadge({ tier }: { tier: string }) {
  // Undefined for a tier not in the table, which then gets a plain outlined badge with its name
  // and no icon.
  const known = TIERS[tier]
  return (
    <Badge variant={known ? 'secondary' : 'outline'} className={cn('capitalize', known?.look)}>
      {known && <known.icon aria-hidden />}
      {tier}
    </Badge>
  )
}
