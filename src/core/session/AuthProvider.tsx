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
import { ACCOUNT_BLOCKED } from '@/shared/failures/causes'
import { isNoReply } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { notePerson } from '@/ui/record/drafts'
import { backendClient, openedForNewPassword } from '../backendClient'
import { logEdgeCompat, probeBrowser } from '../performance/browserProbe'
import { onRefusal } from '../refusals'
import {
  endSession,
  explainSignOut,
  isLeftOverSession,
  markSessionActive,
  onSignOutElsewhere,
  unmarkSession,
} from './browserSession'
import { noteSignIn } from './firstSignIn'
import { InactivityWatcher } from './InactivityWatcher'
import { clearMfaVerified, isMfaVerified, markMfaVerified } from './mfaDevice'
import { BLOCKED, OWES_CODE, readUserRole } from './userRole'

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
  /**
   * False for a session from the browser's storage that nobody could be asked about, for want of a line: it may owe the
   * code of the second factor. To who surely owes it this says that nobody is signed in.
   */
  isConfirmed: boolean
  /** Asks the backend again about a session that isn't confirmed. */
  confirm: () => Promise<void>
  signOut: () => Promise<void>
}

type AuthState = Omit<AuthContextValue, 'confirm' | 'signOut'>

const SIGNED_OUT: AuthState = {
  user: null,
  session: null,
  userRole: null,
  loading: false,
  isConfirmed: false,
}

const AuthContext = createContext<AuthContextValue | null>(null)

export function useAuth(): AuthContextValue {
  const value = useContext(AuthContext)
  if (!value) throw new Error('useAuth must be used within an AuthProvider')
  return value
}

const SIGNED_OUT_ELSEWHERE =
  'You have signed out in another window. What you had begun here comes back when you sign in again.'

export function AuthProvider({ children }: { children: ReactNode }) {
  const [state, setState] = useState<AuthState>({ ...SIGNED_OUT, loading: true })
  const navigate = useNavigate()
  const { acceptSession, confirm } = useAcceptSession(setState)

  useEffect(() => followSession(acceptSession), [acceptSession])
  useEffect(() => askAfterRefusals(confirm), [confirm])
  useReasonOfSignOut(state.user?.id)

  const leave = useCallback(async () => {
    notePerson(null)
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
  const signOut = useCallback(() => {
    explainSignOut(SIGNED_OUT_ELSEWHERE)
    return leave()
  }, [leave])

  const value = useMemo(() => ({ ...state, confirm, signOut }), [state, confirm, signOut])
  return (
    <AuthContext value={value}>
      <InactivityWatcher userId={state.user?.id} signOut={leave} />
      {children}
    </AuthContext>
  )
}

/** It is read when its person comes back to this tab, and has had its day once somebody signs in. */
const REASON = { id: 'signed out', duration: Number.POSITIVE_INFINITY, closeButton: true }

function useReasonOfSignOut(userId: string | undefined): void {
  useEffect(() => {
    if (!userId) return
    notify.dismiss(REASON.id)
    return onSignOutElsewhere((reason) => notify.info(reason, REASON))
  }, [userId])
}

/** `isNew` says that somebody has signed in since the page was opened. */
type AcceptSession = (session: Session | null, isNew: boolean) => void

/** Takes over what the client says about who is signed in, and finds out their role. */
function useAcceptSession(setState: (change: (before: AuthState) => AuthState) => void) {
  const queryClient = useQueryClient()
  const lastUserId = useRef<string | null>(null)
  const accepted = useRef<Session | null>(null)
  const judge = useRef(async () => {})

  const acceptSession = useCallback<AcceptSession>(
    (session, isNew) => {
      accepted.current = session
      if (!session || (openedForNewPassword && !isMfaVerified())) {
        judge.current = async () => {}
        notePerson(null)
        setState(() => SIGNED_OUT)
        return
      }
      const { user } = session
      notePerson(user.id)
      markSessionActive()
      // What the last person at this computer has read is not for the next one.
      if (lastUserId.current && lastUserId.current !== user.id) {
        queryClient.clear()
        clearMfaVerified()
      }
      lastUserId.current = user.id

      const publish = (before: AuthState, known: Partial<AuthState>): AuthState =>
        before.user?.id === user.id
          ? { ...before, session, user: isUnchanged(before.user, user) ? before.user : user, ...known }
          : { session, user, userRole: null, loading: true, isConfirmed: true, ...known }
      setState((before) => {
        if (isMfaVerified()) return publish(before, {})
        // Not yet anybody: while he owes his code, all that pages read in his name would be refused.
        return before.user?.id === user.id ? before : { ...SIGNED_OUT, loading: true }
      })
      judge.current = async () => {
        const role = await readUserRole(session)
        // The client has told of another since, who is asked about by himself.
        if (accepted.current !== session) return
        if (role === OWES_CODE || role === BLOCKED) {
          notePerson(null)
          setState(() => SIGNED_OUT)
          return turnAway(role)
        }
        // A role that was known stays so while it can't be read: nobody is thrown out of their work.
        if (role === undefined) {
          window.addEventListener('tillora:connectivity-ok', judge.current, { once: true })
          setState((before) => publish(before, { loading: false, isConfirmed: isMfaVerified() }))
          return
        }
        markMfaVerified()
        if (isNew) noteSignIn(user.id)
        setState((before) => publish(before, { userRole: role, loading: false, isConfirmed: true }))
      }
      // The client holds back every other request until this notification has been handled.
      setTimeout(judge.current, 0)
    },
    [queryClient, setState],
  )
  const confirm = useCallback(() => judge.current(), [])
  return { acceptSession, confirm }
}

/** A second factor that was switched on elsewhere shows here first in what is refused. */
function askAfterRefusals(confirm: () => Promise<void>): () => void {
  // The question itself may be refused, and would ask for ever.
  let asking = false
  return onRefusal(async () => {
    if (asking) return
    asking = true
    await confirm()
    asking = false
  })
}

/** Ends a session that began before its person had a second factor, or before he was blocked. */
async function turnAway(reason: typeof OWES_CODE | typeof BLOCKED): Promise<void> {
  clearMfaVerified()
  // Several refusals at once may each lead here.
  const id = 'sign-in-again'
  if (reason === BLOCKED) notify.error(ACCOUNT_BLOCKED.title, { id, description: ACCOUNT_BLOCKED.hint })
  else {
    const description = 'Your account now asks for a code that is sent to your phone.'
    notify.info('Please sign in again', { id, description })
  }
  unmarkSession()
  await endSession().catch((error) => console.error('Sign out error:', error))
}

/** The client makes a new object for each notification; screens should notice only a new state of the user. */
const isUnchanged = (before: User, now: User) => before.updated_at === now.updated_at

function followSession(accept: AcceptSession): () => void {
  let active = true
  // What the client finds in its storage counts only after it has been judged.
  let restoring = true
  let isNew = false
  // The link to a new password opens a session for that alone. Who has set one signs in with it.
  if (openedForNewPassword) clearMfaVerified()
  const { data } = backendClient.auth.onAuthStateChange((event, session) => {
    if (event === 'SIGNED_IN') isNew = true
    if (event === 'SIGNED_OUT') {
      // Told to all tabs: the next person would else pass here by the code of the last.
      clearMfaVerified()
      unmarkSession()
      // What was being read from the storage meanwhile is gone.
      finish(null)
    }
    if (!restoring) accept(session, isNew)
  })
  const finish = (session: Session | null) => {
    if (!active || !restoring) return
    restoring = false
    clearTimeout(patience)
    accept(session, isNew)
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
    if (attempt >= retries || !isNoReply(error)) {
      console.warn('Session restore failed, clearing stale session:', error.message)
      backendClient.auth.signOut({ scope: 'local' }).catch(() => {})
      return null
    }
    logEdgeCompat('AuthRetry', `attempt ${attempt + 1}`)
    await new Promise((resolve) => setTimeout(resolve, EDGE_RETRY_AFTER_MS))
  }
}
