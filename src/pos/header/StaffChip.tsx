import { Button } from '@/ui/Button'

interface StaffChipProps {
  name: string
  onSwitch: () => void
  onlineOrdersCount: number
  onOpenOnlineOrders?: () => void
}

/** Who serves, and what waits for him from the web shop. */
export function StaffChip({ name, onSwitch, onlineOrdersCount, onOpenOnlineOrders }: StaffChipProps) {
  const orders = onlineOrdersCount === 1 ? 'order' : 'orders'
  const waiting = `${onlineOrdersCount} pending online ${orders} — click to view`
  return (
    <div className="relative min-w-16 max-w-44 max-sm:shrink-0">
      <Button
        variant="outline"
        title={`Signed in as ${name} — click to switch`}
        className="grid h-11 w-full content-center justify-stretch gap-0 px-3 text-left leading-tight"
        onClick={onSwitch}
      >
        <span className="text-muted-foreground text-xs max-md:hidden">Signed in:</span>
        <span className="truncate">{name}</span>
      </Button>
      {onlineOrdersCount > 0 && onOpenOnlineOrders && (
        <Button
          variant="destructive"
          title={waiting}
          aria-label={waiting}
          className="touch-area absolute -top-1.5 -right-1.5 h-6 min-w-6 animate-pulse rounded-full px-1.5 text-xs tabular-nums"
          onClick={onOpenOnlineOrders}
        >
          {onlineOrdersCount}
        </Button>
      )}
    </div>
  )
}
