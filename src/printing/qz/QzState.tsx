/*
 * Keeps components in step with the connection status that qzTrayService holds, and shows it as a
 * word.
 */
import { useSyncExternalStore } from 'react'
import { State } from '@/ui/figures/State'
import { qzTrayService } from './qzTrayService'

/**
 * Defined outside the hook: a new function on each render would make React subscribe anew each
 * time.
 */
const follow = (listener: () => void) => qzTrayService.onStatusChange(listener)

export const useQzStatus = () => useSyncExternalStore(follow, qzTrayService.getStatus)

const WORDS = { connected: 'Connected', disconnected: 'Disconnected', not_installed: 'Not Installed' }

/** Whether this device reaches its QZ Tray. */
export function QzState() {
  const status = useQzStatus()
  return <State needs={status === 'not_installed' ? 'soon' : undefined}>{WORDS[status]}</State>
}
