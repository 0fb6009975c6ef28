import type { Session, User } from '@supabase/supabase-js'
import { useQueryClient } from '@tanstack/react-query'
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { useNavigate } from 'react-router'
import { backendClient } from '../backendClient'
import { logEdgeCompat, probeBrowser } from '../performance/browserProbe'
import { endSession, isLeftOverSession, markSessionActive, unmarkSession } from './browserSession'
import { noteSignIn } from './firstSignIn'
import { InactivityWatcher } from './InactivityWatcher'
import { clearMfaVerified } from './mfaDevice'
import { readUserRole } from './userRole'

/** Without a network the client tries for half a minute to renew a session; a till must not wait for that. */
const RESTORE_PATIENCE_MS = 8000

const EDGE_RETRIES = 2
const EDGE_RETRY_AFTER_MS = 800

export interface AuthContextValue {
  user: User | null
  session: Session | null
  /** Null until it is known, and for a user without one. */
  userRole: string | null
  /** True until it is known who is signed in and with which role. */
  loading: boolean
  signOut: () => Promise<void>
}

type AuthState = Omit<AuthContextValue, 'signOut'>

const SIGNED_OUT: AuthState = { user: null, session: null, userRole: null, loading: false }

const AuthContext = createContext<AuthContextValue | null>(null)

export function useAuth(): AuthContextValue {
  const value = useContext(AuthContext)
  if (!value) throw new Error('useAuth must be used within an AuthProvider')
  return value
}

export function AuthProvider({ children }: { children: ReactNode }) {
  const [state, setState] = useState<AuthState>({ ...SIGNED_OUT, loading: true })
  const navigate = useNavigate()
  const acceptSession = useAcceptSession(setState)

  useEffect(() => followSession(acceptSession), [acceptSession])

  const signOut = useCallback(async () => {
    setState((before) => ({ ...before, loading: true }))
    unmarkSession()
    try {
      await endSession()
    } catch (error) {
      console.error('Sign out error:', error)
    }
    setState(SIGNED_OUT)
    navigate('/', { replace: true })
  }, [navigate])

  const value = useMemo(() => ({ ...state, signOut }), [state, signOut])
  return (
    <AuthContext value={value}>
      <InactivityWatcher userId={state.user?.id} signOut={signOut} />
      {children}
    </AuthContext>
  )
}

type AcceptSession = (session: Session | null) => void

/** Takes over what the client says about who is signed in, and finds out their role. */
function useAcceptSession(setState: (change: (before: AuthState) => AuthState) => void): AcceptSession {
  const queryClient = useQueryClient()
  const lastUserId = useRef<string | null>(null)

  return useCallback(
    (session) => {
      if (!session) {
        setState(() => SIGNED_OUT)
        return
      }
      const { user } = session
      markSessionActive()
      // What the last person at this computer has read is not for the next one.
      if (lastUserId.current && lastUserId.current !== user.id) {
        queryClient.clear()
        clearMfaVerified()
      }
      lastUserId.current = user.id

      setState((before) =>
        before.user?.id === user.id
          ? { ...before, session, user: isUnchanged(before.user, user) ? before.user : user }
          : { session, user, userRole: null, loading: true },
      )
      const applyRole = async () => {
        const role = await readUserRole(user.id)
        // A role that was known stays so while it can't be read: nobody is thrown out of their work.
        if (role === undefined) window.addEventListener('tillora:connectivity-ok', applyRole, { once: true })
        setState((before) => {
          if (before.user?.id !== user.id) return before
          return { ...before, userRole: role === undefined ? before.userRole : role, loading: false }
        })
      }
      // The client holds back every other request until this notification has been handled.
      setTimeout(applyRole, 0)
    },
    [queryClient, setState],
  )
}

/** The client makes a new object for each notification; screens should notice only a new state of the user. */
const isUnchanged = (before: User, now: User) => before.updated_at === now.updated_at

function followSession(accept: AcceptSession): () => void {
  let active = true
  // What the client finds in its storage counts only after it has been judged.
  let restoring = true
  const { data } = backendClient.auth.onAuthStateChange((event, session) => {
    if (event === 'SIGNED_IN' && session) noteSignIn(session.user.id)
    // Told to all tabs: the next person would else pass here by the code of the last.
    if (event === 'SIGNED_OUT') clearMfaVerified()
    if (!restoring) accept(session)
  })
  const finish = (session: Session | null) => {
    if (!active || !restoring) return
    restoring = false
    clearTimeout(patience)
    accept(session)
  }
  const patience = setTimeout(() => finish(null), RESTORE_PATIENCE_MS)
  void restoreSession().then(finish)

  return () => {
    active = false
    clearTimeout(patience)
    data.subscription.unsubscribe()
  }
}

async function restoreSession(): Promise<Session | null> {
  if (await isLeftOverSession()) {
    console.info('Browser was closed — clearing previous session')
    await endSession().catch(() => {})
    return null
  }
  const retries = probeBrowser().isEdge ? EDGE_RETRIES : 0
  for (let attempt = 0; ; attempt++) {
    const { data, error } = await backendClient.auth.getSession()
    if (!error) return data.session
    if (attempt >= retries || !/fetch|network|Failed/.test(error.message)) {
      console.warn('Session restore failed, clearing stale session:', error.message)
      backendClient.auth.signOut({ scope: 'local' }).catch(() => {})
      return null
    }
    logEdgeCompat('AuthRetry', `attempt ${attempt + 1}`)
    await new Promise((resolve) => setTimeout(resolve, EDGE_RETRY_AFTER_MS))
  }
}
