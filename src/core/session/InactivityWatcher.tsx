import { useEffect, useEffectEvent } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { notify } from '@/ui/layers/toast'
import { getDeviceTrust } from '../shell/deviceTrust'
import {
  isKitchenRoute,
  isTerminalRoute,
  KITCHEN_LIMITS,
  TERMINAL_LIMITS,
  TRUSTED_TERMINAL_LIMITS,
  WEB_LIMITS,
  watchInactivity,
} from './inactivity'

interface InactivityWatcherProps {
  userId: string | undefined
  signOut: () => Promise<void>
}

function limitsFor(route: string) {
  if (!isTerminalRoute(route)) return WEB_LIMITS
  if (getDeviceTrust()) return TRUSTED_TERMINAL_LIMITS
  return isKitchenRoute(route) ? KITCHEN_LIMITS : TERMINAL_LIMITS
}

/** Signs out a user who has left. */
export function InactivityWatcher({ userId, signOut }: InactivityWatcherProps) {
  const { pathname } = useLocation()
  // Read with each page: a device becomes a terminal between its sign-in and the till, and stays on for weeks.
  const limits = limitsFor(pathname)
  const navigate = useNavigate()

  const expire = useEffectEvent(async () => {
    notify.error('You have been logged out due to inactivity.')
    await signOut()
    // Whoever comes to work here has to see that nobody is signed in.
    if (isKitchenRoute(pathname)) navigate('/auth', { replace: true, state: { returnTo: pathname } })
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
