import { HardDrive } from 'lucide-react'
import { useState, useSyncExternalStore } from 'react'
import { howToKeepSales, useDiskState } from '@/core/offline/diskRoom'
import { cn } from '@/ui/cn'
import { getSyncStatus, subscribeSyncStatus } from './connectivityMonitor'

interface DiskBannerProps {
  /** A customer's order is on the screen, and nothing may move under the cashier's finger but for the worst. */
  isOccupied: boolean
}

/** Across the top of the till, while what it has sold is in danger on this device. */
export function DiskBanner({ isOccupied }: DiskBannerProps) {
  const { isFull, isKept } = useDiskState()
  const { isOnline, pendingSales } = useSyncExternalStore(subscribeSyncStatus, getSyncStatus)
  const isAtRisk = isKept === false && !isOnline && pendingSales > 0
  const [isAdvised, setAdvised] = useState(false)
  if (isAdvised !== isAtRisk && !isOccupied) setAdvised(isAtRisk)
  if (!isFull && !isAdvised) return null
  return (
    <div
      role={isFull ? 'alert' : 'status'}
      className={cn(
        'flex items-start gap-3 border-b px-4 py-2 text-sm',
        isFull
          ? 'border-destructive bg-destructive text-destructive-foreground'
          : 'border-warning/40 bg-warning/10 text-foreground',
      )}
    >
      <HardDrive className="mt-0.5 size-5 shrink-0" aria-hidden />
      {isFull ? (
        <div>
          <p className="font-semibold">The disk of this device is full</p>
          <p>
            Sales are still kept, with little room left. Don’t close or reload the till
            {isOnline ? '' : ', and connect it to the internet'}. Delete files that nobody needs, or call
            support.
          </p>
        </div>
      ) : (
        <div>
          <p className="font-semibold">Sales that wait here are not protected by this browser</p>
          <p>{howToKeepSales()}</p>
        </div>
      )}
    </div>
  )
}
