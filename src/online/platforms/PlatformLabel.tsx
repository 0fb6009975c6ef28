import { cn } from '@/ui/cn'
import { PLATFORMS, platformName } from './platformNames'

const DOTS: Record<string, string> = { uber_eats: 'bg-success', mr_d: 'bg-destructive' }

export const PlatformDot = ({ platform }: { platform: string }) => (
  <span
    aria-hidden
    className={cn('size-2.5 shrink-0 rounded-full', DOTS[platform] ?? 'bg-muted-foreground')}
  />
)

interface PlatformLabelProps {
  platform: string
  /** Among the facts of an order there is room for the short name. */
  isShort?: boolean
  className?: string
}

/** A platform by its colour and name: a list of orders is told apart from afar. */
export function PlatformLabel({ platform, isShort, className }: PlatformLabelProps) {
  const known = PLATFORMS.find(({ key }) => key === platform)
  return (
    <span className={cn('inline-flex items-center gap-1.5 whitespace-nowrap', className)}>
      <PlatformDot platform={platform} />
      {isShort && known ? known.short : platformName(platform)}
    </span>
  )
}
