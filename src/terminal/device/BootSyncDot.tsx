import { useEffect, useState } from 'react'
import { cn } from '@/ui/cn'
import { type BootSyncStatus, readBootSyncStatus, subscribeBootSyncStatus } from '../bootSync/bootSyncStatus'

/** An older status is of an earlier start, and says nothing of this one. */
const FRESH_FOR_MS = 15_000

type Shown = Pick<BootSyncStatus, 'status' | 'message'>
const NOTHING: Shown = { status: 'idle', message: '' }

/** Tells at a glance whether the terminal's data is up to date. */
export function BootSyncDot() {
  const { status, message } = useBootSync()
  if (status === 'idle') return null
  const isWorking = status === 'waiting' || status === 'syncing'
  return (
    <span
      role="status"
      title={message || 'Tillora local sync'}
      className={cn(
        'fixed bottom-3 left-3 z-40 size-3 rounded-full ring-2 ring-background',
        status === 'done' ? 'bg-success' : 'bg-destructive',
        isWorking && 'animate-pulse motion-reduce:animate-none',
      )}
    >
      <span className="sr-only">{message}</span>
    </span>
  )
}

function useBootSync(): Shown {
  const [shown, setShown] = useState<Shown>(() => {
    const stored = readBootSyncStatus()
    return Date.now() - stored.at < FRESH_FOR_MS ? stored : NOTHING
  })
  useEffect(() => subscribeBootSyncStatus(setShown), [])
  return shown
}
