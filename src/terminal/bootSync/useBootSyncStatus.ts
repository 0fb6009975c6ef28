/*
 * Gives a component the stored sync status and renders it again after each change, also from
 * another window.
 */
import { useEffect, useState } from 'react'
import { type BootSyncStatus, readBootSyncStatus, subscribeBootSyncStatus } from './bootSyncStatus'

/**
 * The function returned by the subscription is the effect's cleanup, so unmounting removes both
 * listeners.
 */
export function useBootSyncStatus(): BootSyncStatus {
  const [status, setStatus] = useState(readBootSyncStatus)
  useEffect(() => subscribeBootSyncStatus(setStatus), [])
  return status
}
