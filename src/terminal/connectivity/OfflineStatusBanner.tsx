/*
 * Draws a card from the shared sync status: whether there is a line, how many sales wait and when
 * the last sync was. The button that sends the waiting sales appears only while online, as offline
 * there is nowhere to send them.
 */
import { RefreshCw, Wifi, WifiOff } from 'lucide-react'
import { counted } from '@/shared/counted'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Card } from '@/ui/page/Card'
import { useOfflineSync } from './useOfflineSync'

/** Says whether the terminal has a line and what waits to be sent; nothing while all is well. */
export function OfflineStatusBanner() {
  const { status, syncPendingSales } = useOfflineSync()
  const { isOnline, pendingSales, lastSync } = status
  // Being offline is enough to show the card, even with nothing waiting. Once online it stays
  // until the count is zero, so 3 waiting sales keep it up.
  if (isOnline && pendingSales === 0) return null
  const Icon = isOnline ? Wifi : WifiOff
  return (
    <Card
      role="status"
      className={cn('flex items-center gap-3 p-4', !isOnline && 'border-2 border-warning bg-warning/10')}
    >
      <Icon className={cn('size-5 shrink-0', isOnline ? 'text-success' : 'text-warning')} aria-hidden />
      <div className="grow">
        <p className="font-semibold">{isOnline ? 'Online' : 'Offline Mode'}</p>
        {pendingSales > 0 && (
          <p className="text-muted-foreground text-sm">{counted(pendingSales, 'transaction')} pending sync</p>
        )}
        {lastSync && (
          <p className="text-muted-foreground text-xs">Last synced: {lastSync.toLocaleTimeString()}</p>
        )}
      </div>
      {isOnline && (
        <Button variant="outline" size="sm" onClick={() => void syncPendingSales()}>
          <RefreshCw aria-hidden />
          Sync Now
        </Button>
      )}
    </Card>
  )
}
