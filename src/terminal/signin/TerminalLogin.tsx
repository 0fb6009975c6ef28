/*
 * Decides what a terminal without a session gets to see, and runs both ways in: by credentials and
 * by an admin takeover. On opening it reads the credentials that the device keeps; found ones lead
 * to the registered device's view, none to the form or to the request for activation. Each of
 * these, and a launch through `useOpening`, shares the one `busy` flag. A refusal that shuts the
 * terminal out makes the page read the device again, so the view follows what is still remembered.
 */
import { useEffect, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { clearProblem, showProblem } from '@/auth/problem'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { useAuth } from '@/core/session/AuthProvider'
import { getDeviceTrust } from '@/core/shell/deviceTrust'
import { isDesktop } from '@/core/shell/platform'
import { withTimeout } from '@/shared/withTimeout'
import { notify } from '@/ui/layers/toast'
import { useTillDensity } from '@/ui/touch/density'
import {
  clearLockedCredentials,
  type LockedCredentials,
  loadLockedCredentials,
} from '../credentials/lockedCredentials'
import { ActivationNeeded } from './ActivationNeeded'
import { type TakeoverRequest, takeOverTerminal } from './adminTakeover'
import { RegisteredDevice } from './RegisteredDevice'
import { TerminalSignInForm } from './TerminalSignInForm'
import { type Credentials, type SignInRefusal, signInTerminal, workplaceOf } from './terminalSignIn'
import { useOpening } from './useOpening'

/** Reading them takes milliseconds. A device whose store hangs asks for the credentials instead. */
const CREDENTIALS_LIMIT_MS = 2_000

export function TerminalLogin() {
  useTillDensity()
  const navigate = useNavigate()
  const arrivedWith = useLocation().state?.shutOut as string | undefined
  /** Why the backend keeps the terminal out, and whether only a manager on this device can change that. */
  const [shutOut, setShutOut] = useState({ reason: arrivedWith, needsManager: false })
  const { user, loading } = useAuth()
  const [busy, setBusy] = useState(false)
  /** Whoever has tried credentials here may correct them, also on a device that no manager has activated yet. */
  const [tried, setTried] = useState(false)
  // Undefined until the first reading ends; null when there are none, or when reading failed or
  // took too long.
  const [locked, setLocked] = useState<LockedCredentials | null | undefined>(undefined)

  // The catch stands before the last step, so a failure also ends as null and the page can't stay
  // on its skeleton.
  const readLocked = () =>
    withTimeout(loadLockedCredentials(), CREDENTIALS_LIMIT_MS)
      .catch(() => null)
      .then(setLocked)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => void readLocked(), [])

  async function signIn(credentials: Credentials) {
    if (busy) return
    setBusy(true)
    // Set before the attempt, so that the form is still there after a plain refusal.
    setTried(true)
    clearProblem()
    try {
      const { kind, message } = await signInTerminal(credentials)
      notify.success(message)
      navigate(workplaceOf(kind), { replace: true })
    } catch (error) {
      // The cast proves nothing: an error of another kind has no `shutOut` and ends as an ordinary
      // problem below.
      const { message, hint, shutOut, needsManager } = error as SignInRefusal
      if (shutOut) {
        setShutOut({ reason: hint ? `${message} ${hint}` : message, needsManager })
        // Trust may just have been forgotten. An earlier attempt must not keep the form open then.
        setTried(false)
        // The refusal may have cleared the kept credentials; without this the registered view
        // would go on offering them.
        await readLocked()
      } else showProblem(message || 'Failed to authenticate terminal', { description: hint })
      setBusy(false)
    }
  }

  async function takeOver(request: TakeoverRequest) {
    setBusy(true)
    try {
      if (await takeOverTerminal(request)) {
        notify.success('Admin terminal takeover — launching POS')
        // Leaves with `busy` still set, so nothing can be started while the page changes.
        return navigate('/pos', { replace: true })
      }
      notify.error('Terminal not found')
    } catch (error) {
      console.error('Admin takeover error:', error)
      notify.error('Failed to launch terminal')
    }
    setBusy(false)
  }

  useOpening({ busy, onTakeover: takeOver, onLaunch: signIn })

  async function forget() {
    await clearLockedCredentials()
    setLocked(null)
    notify.success('Device unlocked — enter terminal credentials to register again.')
  }

  if (locked) {
    return <RegisteredDevice credentials={locked} busy={busy} onSignIn={signIn} onForget={forget} />
  }
  // One of these is enough. A device with a trusted terminal id shows the form without waiting for
  // the person's session to load.
  const mayTry = tried || isDesktop() || Boolean(user) || Boolean(getDeviceTrust()?.terminalId)
  if (locked === undefined || (!mayTry && loading)) return <PageSkeleton />
  // A refusal that needs a manager outweighs the rest: on a desktop `mayTry` is always true, yet
  // this still asks for activation.
  if (!mayTry || shutOut.needsManager) return <ActivationNeeded reason={shutOut.reason} />
  return <TerminalSignInForm busy={busy} onSignIn={signIn} reason={shutOut.reason} />
}
