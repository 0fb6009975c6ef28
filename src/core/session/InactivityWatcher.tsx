import { useEffect, useEffectEvent } from 'react'
import { useLocation } from 'react-router'
import { notify } from '@/ui/toast'
import { getDeviceTrust } from '../shell/deviceTrust'
import {
  isTerminalRoute,
  TERMINAL_LIMITS,
  TRUSTED_TERMINAL_LIMITS,
  WEB_LIMITS,
  watchInactivity,
} from './inactivity'

interface InactivityWatcherProps {
  userId: string | undefined
  signOut: () => Promise<void>
}

function limitsFor(atTerminal: boolean) {
  if (!atTerminal) return WEB_LIMITS
  return getDeviceTrust() ? TRUSTED_TERMINAL_LIMITS : TERMINAL_LIMITS
}

/** Signs out a user who has left. */
export function InactivityWatcher({ userId, signOut }: InactivityWatcherProps) {
  const { pathname } = useLocation()
  // Read with each page: a device becomes a terminal between its sign-in and the till, and stays on for weeks.
  const limits = limitsFor(isTerminalRoute(pathname))

  const expire = useEffectEvent(() => {
    notify.error('You have been logged out due to inactivity.')
    void signOut()
  })

  useEffect(() => {
    if (!userId) return
    return watchInactivity(limits, {
      warn: () => {
        notify.warning('You will be logged out in 2 minutes due to inactivity.', { duration: 10_000 })
      },
      expire,
    })
  }, [userId, limits])

  return null
}
