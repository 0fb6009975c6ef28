import { useEffect, useEffectEvent } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '@/core/session/operatorRole'
import { readTerminalSession } from '@/device/terminalSession'
import { type TakeoverRequest, takeoverRequest } from './adminTakeover'
import { hasLaunchCredentials, launchCredentials } from './terminalCredentials'
import { type Credentials, workplaceOf } from './terminalSignIn'

interface Opening {
  busy: boolean
  onTakeover: (request: TakeoverRequest) => void
  onLaunch: (credentials: Credentials) => void
}

/**
 * What the page does by itself when it opens: run a terminal for the operator, sign in with a launch link, or go on
 * with the terminal that is signed in already.
 */
export function useOpening({ busy, onTakeover, onLaunch }: Opening): void {
  const location = useLocation()
  const navigate = useNavigate()
  const { userRole, loading } = useAuth()

  const open = useEffectEvent(() => {
    if (busy) return
    const request = takeoverRequest(location.state)
    // Whether the person may take a terminal over is known a moment later.
    if (request && loading) return
    if (request && isOperatorRole(userRole)) {
      onTakeover(request)
      return
    }

    if (hasLaunchCredentials(location)) {
      const credentials = launchCredentials(location)
      // They must not stay in the address bar, in the history or in anybody's photograph of the screen.
      navigate(location.pathname, { replace: true, state: location.state })
      if (credentials) onLaunch(credentials)
      return
    }
    if (new URLSearchParams(location.search).get('force') === '1') return
    const session = readTerminalSession()
    if (session?.branch_id) navigate(workplaceOf(session.kind), { replace: true })
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these may change what there is to do
  useEffect(() => void open(), [location, userRole, loading])
}
