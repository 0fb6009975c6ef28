/*
 * Shows a pill while the device is offline, with the number of sales that still wait to be sent.
 * The outer component decides whether the pill is mounted at all, and the counting lives inside
 * it, so the local store is read only while the pill is on the screen.
 */
import { WifiOff } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useLocation } from 'react-router'
import { offlineStorage, STORES } from '../offline/offlineStorage'
import { isCustomerPage } from './offlinePages'
import { useOnline } from './useOnline'

const COUNT_EVERY_MS = 15_000

export function OfflineBadge() {
  const online = useOnline()
  const { pathname } = useLocation()
  // On pages meant for customers nothing is shown even without a line.
  return online || isCustomerPage(pathname) ? null : <OfflinePill />
}

function OfflinePill() {
  const queued = useQueuedCount()
  return (
    <div
      role="status"
      aria-label="Offline mode"
      title={`Offline — sales saved locally${queued > 0 ? ` · ${queued} queued` : ''}`}
      // On a till the payment stands at the right.
      className="pointer-events-none fixed right-3 bottom-[calc(var(--foot)+0.75rem)] z-40 flex till:right-auto till:left-1 animate-blink items-center gap-1.5 rounded-full bg-destructive px-2.5 py-1 font-bold text-destructive-foreground text-xs uppercase tracking-wide shadow-popup"
    >
      <WifiOff aria-hidden className="size-3.5" />
      Offline
      {queued > 0 && (
        <span className="-mr-1 min-w-5 rounded-full bg-card px-1.5 text-center text-destructive tabular-nums">
          {queued}
        </span>
      )}
    </div>
  )
}

/**
 * Both fields may be absent, and a record with neither counts as waiting.
 */
interface QueuedItem {
  synced?: boolean
  status?: string
}

/** Some records stay for a while after they have arrived, because others name them. */
const isWaiting = ({ synced, status }: QueuedItem) => !synced && status !== 'recalled'

function useQueuedCount(): number {
  const [queued, setQueued] = useState(0)
  useEffect(() => {
    // A read that is under way cannot be called back. Should it end after the pill has gone, this
    // keeps it from setting state.
    let mounted = true
    const count = async () => {
      try {
        const items = await offlineStorage.getAll<QueuedItem>(STORES.PENDING_SALES)
        if (mounted) setQueued(items.filter(isWaiting).length)
      } catch {
        // The last count is nearer to the truth than none.
      }
    }
    // The interval fires for the first time after 15 seconds, and until then the pill would show
    // no number.
    void count()
    const timer = setInterval(count, COUNT_EVERY_MS)
    return () => {
      mounted = false
      clearInterval(timer)
    }
  }, [])
  return queued
}
