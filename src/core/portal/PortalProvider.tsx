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
import { useAuth } from '../session/AuthProvider'
import { placeIn } from './addressedPlace'
import {
  assignedScope,
  findDemoBranch,
  hasDemoBranch,
  isPlatformOperator,
  type PortalScope,
  scopeAfterDemo,
  storeDemoMode,
  storedDemoMode,
  storedScope,
  storedScopeUser,
  storeScope,
  storeScopeUser,
} from './portalScope'

export interface PortalContextValue {
  context: PortalScope
  setContext: (scope: PortalScope) => void
  /** Takes the signed-in user to where they work now, and says where that is. */
  chooseAgain: () => Promise<PortalScope>
  /** Whether `context` is the signed-in user's own, and not yet what the last one left in the browser. */
  isOwnContext: boolean
  /** False until it is known, and for everybody but the platform's operators. */
  isGlobalAdmin: boolean
  isDemoMode: boolean
  setIsDemoMode: (on: boolean) => Promise<void>
  hasDemoBranches: boolean
  refreshDemoStatus: () => Promise<void>
}

const PortalContext = createContext<PortalContextValue | null>(null)

export function usePortalContext(): PortalContextValue {
  const value = useContext(PortalContext)
  if (!value) throw new Error('usePortalContext must be used within a PortalProvider')
  return value
}

export function PortalProvider({ children }: { children: ReactNode }) {
  const [context, setScope] = useState(storedScope)
  const setContext = useCallback((scope: PortalScope) => {
    storeScope(scope)
    setScope(scope)
  }, [])
  const { isGlobalAdmin, isOwnContext, chooseAgain } = useAssignedScope(setContext)
  const demo = useDemoMode(context, setContext)

  const value = useMemo(
    () => ({ context, setContext, chooseAgain, isOwnContext, isGlobalAdmin, ...demo }),
    [context, setContext, chooseAgain, isOwnContext, isGlobalAdmin, demo],
  )
  return <PortalContext value={value}>{children}</PortalContext>
}

/** Below it holds the scope of a place that works in its own name, such as a till, whoever is signed in beside it. */
export function PortalScopeOf({ scope, children }: { scope: PortalScope; children: ReactNode }) {
  const portal = usePortalContext()
  const value = useMemo(() => ({ ...portal, context: scope }), [portal, scope])
  return <PortalContext value={value}>{children}</PortalContext>
}

/** Operators keep the scope they chose last; everybody else starts where they work. */
function useAssignedScope(setContext: (scope: PortalScope) => void) {
  const userId = useAuth().user?.id
  const [operatorId, setOperatorId] = useState<string>()
  const [scopeUserId, setScopeUserId] = useState(storedScopeUser)
  const signedInId = useRef<string>(undefined)

  const leaveScopeOfOthers = useCallback(
    (id: string) => {
      if (storedScopeUser() !== id) setContext({ type: 'global' })
    },
    [setContext],
  )

  const choose = useCallback(
    async (id: string, isAddressed = false) => {
      const isOperator = await isPlatformOperator(id)
      const scope = isOperator ? null : await assignedScope(id)
      if (signedInId.current !== id) return null
      setOperatorId(isOperator ? id : undefined)
      if (scope && !isAddressed) setContext(scope)
      else if (!isOperator) leaveScopeOfOthers(id)
      storeScopeUser(id)
      setScopeUserId(id)
      return scope
    },
    [setContext, leaveScopeOfOthers],
  )

  useEffect(() => {
    if (!userId) return
    signedInId.current = userId
    const tryToChoose = () =>
      // A page that was opened by its address stays at the place that stands there.
      choose(userId, placeIn(window.location.search) !== null).catch((error) => {
        console.warn('[Portal] Where the user works could not be read:', error)
        if (signedInId.current !== userId) return
        leaveScopeOfOthers(userId)
        setScopeUserId(userId)
        window.addEventListener('tillora:connectivity-ok', tryToChoose, { once: true })
      })
    void tryToChoose()
    return () => {
      signedInId.current = undefined
      window.removeEventListener('tillora:connectivity-ok', tryToChoose)
    }
  }, [userId, choose, leaveScopeOfOthers])

  const chooseAgain = useCallback(
    async () => (userId && (await choose(userId))) || storedScope(),
    [userId, choose],
  )

  return {
    chooseAgain,
    isGlobalAdmin: userId !== undefined && operatorId === userId,
    isOwnContext: userId !== undefined && scopeUserId === userId,
  }
}

function useDemoMode(context: PortalScope, setContext: (scope: PortalScope) => void) {
  const { tenantId, tenantName } = context
  const isSignedIn = Boolean(useAuth().user)
  const [isDemoMode, setDemoMode] = useState(storedDemoMode)
  const [hasDemoBranches, setHasDemoBranches] = useState(false)
  const scopeBefore = useRef<PortalScope | null>(null)

  const switchDemoMode = useCallback((on: boolean) => {
    storeDemoMode(on)
    setDemoMode(on)
  }, [])

  const refreshDemoStatus = useCallback(async () => {
    if (!isSignedIn) return
    try {
      const found = tenantId !== undefined && (await hasDemoBranch(tenantId))
      setHasDemoBranches(found)
      if (!found && storedDemoMode()) switchDemoMode(false)
    } catch (error) {
      console.warn('[Portal] Demo branches could not be read:', error)
    }
  }, [tenantId, isSignedIn, switchDemoMode])

  useEffect(() => void refreshDemoStatus(), [refreshDemoStatus])

  const setIsDemoMode = useCallback(
    async (on: boolean) => {
      if (on === isDemoMode) return
      switchDemoMode(on)
      if (!on) {
        setContext(scopeAfterDemo(context, scopeBefore.current))
        scopeBefore.current = null
      } else if (tenantId) {
        scopeBefore.current = context
        const branch = await findDemoBranch(tenantId)
        if (branch) {
          setContext({
            type: 'branch',
            tenantId,
            tenantName,
            branchId: branch.id,
            branchName: branch.name,
          })
        }
      }
    },
    [context, tenantId, tenantName, isDemoMode, setContext, switchDemoMode],
  )

  return useMemo(
    () => ({ isDemoMode, setIsDemoMode, hasDemoBranches, refreshDemoStatus }),
    [isDemoMode, setIsDemoMode, hasDemoBranches, refreshDemoStatus],
  )
}
