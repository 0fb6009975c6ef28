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
import { notify } from '@/ui/layers/toast'
import { useAuth } from '../session/AuthProvider'
import { placeIn } from './addressedPlace'
import {
  assignedScope,
  type Demonstration,
  demonstrationOf,
  findDemonstration,
  isPlatformOperator,
  type PortalScope,
  storeDemoMode,
  storedDemoMode,
  storedScope,
  storedScopeUser,
  storeScope,
  storeScopeUser,
  tenantScope,
} from './portalScope'

export interface PortalContextValue {
  context: PortalScope
  setContext: (scope: PortalScope) => void
  /** Takes the signed-in user to where they work now, and says where that is. */
  chooseAgain: () => Promise<PortalScope>
  /** Whether `context` is the signed-in user's own: not what the last one left in the browser, nor the want of any. */
  isOwnContext: boolean
  /** Why it isn't, once that has been asked. */
  problem: PlaceProblem | null
  /** False until it is known, and for everybody but the platform's operators. */
  isGlobalAdmin: boolean
  isDemoMode: boolean
  setIsDemoMode: (on: boolean) => Promise<void>
  refreshDemoStatus: () => Promise<void>
}

/** The user works nowhere yet, or nobody could say where. */
export type PlaceProblem = 'nowhere' | 'no answer'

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
  const { isGlobalAdmin, isOwnContext, problem, chooseAgain } = useAssignedScope(setContext)
  const demo = useDemoMode({ context, setContext, chooseAgain, isGlobalAdmin })

  const value = useMemo(
    () => ({ context, setContext, chooseAgain, isOwnContext, problem, isGlobalAdmin, ...demo }),
    [context, setContext, chooseAgain, isOwnContext, problem, isGlobalAdmin, demo],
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
  const [problem, setProblem] = useState<PlaceProblem | null>(null)
  const signedInId = useRef<string>(undefined)

  const settle = useCallback((owner: string | null, problem: PlaceProblem | null = null) => {
    storeScopeUser(owner)
    setScopeUserId(owner)
    setProblem(problem)
  }, [])

  const choose = useCallback(
    async (id: string, isAddressed = false) => {
      // Asked together: on a slow line, each question after another one keeps the menu away for a third of a second.
      const [isOperator, assigned] = await Promise.all([isPlatformOperator(id), assignedScope(id)])
      const scope = isOperator ? null : assigned
      if (signedInId.current !== id) return null
      setOperatorId(isOperator ? id : undefined)
      if (!isOperator && !scope) {
        // The whole platform is a place for its operators alone.
        setContext({ type: 'global' })
        settle(null, 'nowhere')
        return null
      }
      const owner = storedScopeUser()
      const hasOwn = owner === id && storedScope().type !== 'global'
      // Who trains goes on with it after a reload.
      if (scope && !((isAddressed || storedDemoMode()) && hasOwn)) setContext(scope)
      if (isOperator && owner && owner !== id) setContext({ type: 'global' })
      settle(id)
      return scope
    },
    [setContext, settle],
  )

  useEffect(() => {
    if (!userId) return
    signedInId.current = userId
    const tryToChoose = () =>
      // A page that was opened by its address stays at the place that stands there.
      choose(userId, placeIn(window.location.search) !== null).catch((error) => {
        console.warn('[Portal] Where the user works could not be read:', error)
        if (signedInId.current !== userId) return
        if (storedScopeUser() !== userId) setProblem('no answer')
        window.addEventListener('tillora:connectivity-ok', tryToChoose, { once: true })
      })
    void tryToChoose()
    return () => {
      signedInId.current = undefined
      setProblem(null)
      window.removeEventListener('tillora:connectivity-ok', tryToChoose)
    }
  }, [userId, choose])

  const chooseAgain = useCallback(
    async () => (userId && (await choose(userId))) || storedScope(),
    [userId, choose],
  )

  return {
    chooseAgain,
    isGlobalAdmin: userId !== undefined && operatorId === userId,
    isOwnContext: userId !== undefined && scopeUserId === userId,
    problem,
  }
}

export const DEMONSTRATION_NOTICE = 'demonstration'
/** Until it is read: who was away from the screen must find out where he is. */
const NOTICE = { id: DEMONSTRATION_NOTICE, duration: Number.POSITIVE_INFINITY, closeButton: true }

type Place = Pick<PortalContextValue, 'context' | 'setContext' | 'chooseAgain' | 'isGlobalAdmin'>

/** The demonstration is a company of its own, so demo mode is on wherever that is the company in context. */
function useDemoMode({ context, setContext, chooseAgain, isGlobalAdmin }: Place) {
  const { tenantId } = context
  const userId = useAuth().user?.id
  const [isDemoMode, setDemoMode] = useState(storedDemoMode)
  const scopeBefore = useRef<PortalScope | null>(null)
  const queryClient = useQueryClient()

  const switchDemoMode = useCallback((on: boolean) => {
    storeDemoMode(on)
    setDemoMode(on)
  }, [])

  const enter = useCallback(
    ({ id, name, branch }: Demonstration) => {
      switchDemoMode(true)
      setContext({
        type: 'branch',
        tenantId: id,
        tenantName: name,
        branchId: branch.id,
        branchName: branch.name,
      })
    },
    [setContext, switchDemoMode],
  )

  /** Somebody has begun the demonstration anew, or taken it away. Nobody may take his real branches for it then. */
  const followDemonstration = useCallback(async () => {
    const home = await assignedScope(userId!)
    const renewed = home?.tenantId ? await findDemonstration(home.tenantId) : null
    if (storedScope().tenantId !== tenantId) return
    if (renewed) {
      enter(renewed)
      notify.info('The demonstration was begun anew. You are in the new one now.', NOTICE)
      return
    }
    switchDemoMode(false)
    if (isGlobalAdmin) setContext({ type: 'global' })
    else await chooseAgain()
    notify.warning('The demonstration was deleted. What you do from now on is real.', NOTICE)
  }, [userId, tenantId, isGlobalAdmin, enter, chooseAgain, setContext, switchDemoMode])

  const refreshDemoStatus = useCallback(async () => {
    if (!userId) return
    try {
      const found = tenantId ? await queryClient.fetchQuery(demonstrationOf(tenantId)) : null
      // The user may have moved on while this was being read.
      if (storedScope().tenantId !== tenantId) return
      if (!found && storedDemoMode()) return await followDemonstration()
      const isThere = found !== null && found.id === tenantId
      if (isThere !== storedDemoMode()) switchDemoMode(isThere)
    } catch (error) {
      console.warn('[Portal] The demonstration could not be read:', error)
    }
  }, [queryClient, tenantId, userId, followDemonstration, switchDemoMode])

  useEffect(() => void refreshDemoStatus(), [refreshDemoStatus])

  const setIsDemoMode = useCallback(
    async (on: boolean) => {
      if (on === isDemoMode || !tenantId) return
      const demonstration = await findDemonstration(tenantId)
      if (on) {
        if (!demonstration) return
        scopeBefore.current = context
        return enter(demonstration)
      }
      const before = scopeBefore.current
      scopeBefore.current = null
      switchDemoMode(false)
      // After a reload nothing is remembered, and an operator may have moved on to another company meanwhile.
      if (before && (!demonstration || before.tenantId === demonstration.homeId)) return setContext(before)
      const home = isGlobalAdmin && demonstration ? await tenantScope(demonstration.homeId) : null
      if (home) setContext(home)
      else await chooseAgain()
    },
    [context, tenantId, isDemoMode, isGlobalAdmin, chooseAgain, enter, setContext, switchDemoMode],
  )

  return useMemo(
    () => ({ isDemoMode, setIsDemoMode, refreshDemoStatus }),
    [isDemoMode, setIsDemoMode, refreshDemoStatus],
  )
}
