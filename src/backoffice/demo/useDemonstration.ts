import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { useNavigate } from 'react-router'
import { DEMONSTRATION_NOTICE, usePortalContext } from '@/core/portal/PortalProvider'
import { demonstrationOf, findDemonstration, storedDemoMode, storedScope } from '@/core/portal/portalScope'
import { ServerFunctionError } from '@/core/serverFunctions'
import { useAuth } from '@/core/session/AuthProvider'
import { resolvePortalKind } from '@/frame/navigation/navigation'
import { runsCompany } from '@/frame/permissions/rightsWatch'
import { useOwnRights } from '@/frame/permissions/useOwnRights'
import { tabPath } from '@/frame/tabs/officePage'
import { hasOfficePage } from '@/frame/tabs/officeTabs'
import { DEMO_BUSINESS_TYPES, type DemoBusinessType } from '@/shared/businessTypes'
import { failureText } from '@/shared/failures/failures'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { carryOut, DEMO_SEED_PROGRESS_STEPS, STEP_MS, TOUR_PENDING } from './demonstrations'

const KEY = 'demonstration'

/** The page has asked as it began. */
const WHILE_OPENING_MS = 10_000

/** Whether the company in context trains somewhere, and what its people may do about that. Undefined while it isn't known. */
export function useDemonstration() {
  const { tenantId } = usePortalContext().context
  const { data: rights } = useOwnRights()
  const { data: found } = useQuery({
    ...demonstrationOf(tenantId),
    enabled: tenantId !== undefined,
    staleTime: WHILE_OPENING_MS,
  })
  const homeId = found?.homeId ?? tenantId
  return {
    exists: tenantId === undefined ? false : found === undefined ? undefined : found !== null,
    /** The company that trains, also while its people are in the demonstration. */
    homeId,
    /** Its staff only go there. */
    mayChange: Boolean(rights && homeId && runsCompany(rights, homeId)),
  }
}

/** Leads into the demonstration or home again. What is open stays so where the other side has such a page too. */
function useDemoMode(): (on: boolean) => Promise<void> {
  const { setIsDemoMode } = usePortalContext()
  const { userRole } = useAuth()
  const navigate = useNavigate()
  return async (on) => {
    await setIsDemoMode(on)
    const { type } = storedScope()
    const { pathname, search } = window.location
    const isThere = hasOfficePage(resolvePortalKind(type, userRole), pathname + search, type === 'franchisee')
    if (!isThere) navigate(tabPath('overview'))
  }
}

const labelOf = (type: DemoBusinessType) => DEMO_BUSINESS_TYPES.find(({ value }) => value === type)!.label

/** The one way to make a demonstration: whoever asked is led there afterwards, and `onThere` to a page of it. */
export function useCreateDemonstration(onThere?: () => void) {
  const { user } = useAuth()
  const { refreshDemoStatus } = usePortalContext()
  const lead = useDemoMode()
  const { homeId } = useDemonstration()
  const client = useQueryClient()
  const creation = useSave(
    (business_type: DemoBusinessType) => carryOut({ customer_id: homeId!, business_type }),
    {
      async onSaved({ readiness }, type) {
        if (readiness?.passed === false) {
          notify.warning('Demo created with some issues. Our team has been notified.')
        } else {
          notify.success(`Demo ${labelOf(type)} branches created! Switching to demo mode...`)
        }
        await client.invalidateQueries({ queryKey: [KEY] })
        await refreshDemoStatus()
        // Before the frame of the demonstration is drawn: the tour looks for it there.
        sessionStorage.setItem(TOUR_PENDING, 'true')
        await lead(true)
        onThere?.()
      },
      onFailed(error) {
        const phase = error instanceof ServerFunctionError && error.reply.phase
        notify.error(
          `Failed to create demo${phase ? ` (phase: ${phase})` : ''}: ${failureText(error, 'Unknown error')}`,
        )
        return true
      },
    },
  )
  return {
    isCreating: creation.isPending,
    progress: useProgress(creation.isPending ? creation.variables : undefined),
    create(type: DemoBusinessType) {
      if (user && homeId) creation.mutate(type)
      else notify.error('You must be signed in and have a customer selected')
    },
  }
}

/** What is said while a demonstration of this type is made. */
function useProgress(type: DemoBusinessType | undefined): string | null {
  const [step, setStep] = useState(0)
  useEffect(() => {
    setStep(0)
    if (!type) return
    const timer = setInterval(() => setStep((before) => before + 1), STEP_MS)
    return () => clearInterval(timer)
  }, [type])
  const steps = type && DEMO_SEED_PROGRESS_STEPS[type]
  return steps?.[Math.min(step, steps.length - 1)] ?? null
}

/** Begins it anew. Who trains there meanwhile goes on in the new one. */
export function useResetDemonstration(contents = 'products, sales history, stock, and finance records') {
  const { isDemoMode, setContext } = usePortalContext()
  const { homeId } = useDemonstration()
  const client = useQueryClient()
  const reset = useSave(() => carryOut({ customer_id: homeId!, reset: true }), {
    success: 'Demo branches have been reset with fresh data!',
    failure: 'Failed to reset demo',
    async onSaved() {
      const fresh = await findDemonstration(homeId!)
      if (isDemoMode && fresh) {
        const { id, name, branch } = fresh
        setContext({
          type: 'branch',
          tenantId: id,
          tenantName: name,
          branchId: branch.id,
          branchName: branch.name,
        })
      }
      await client.invalidateQueries({ queryKey: [KEY] })
      // That is news for the others only.
      notify.dismiss(DEMONSTRATION_NOTICE)
    },
  })
  return {
    isResetting: reset.isPending,
    async reset() {
      if (!homeId) return
      const isAgreed = await confirm({
        title: 'Reset Demo Branches?',
        consequence: `This will clear all demo branch data and re-seed fresh demo branches with ${contents}. Your real branches and data are not affected.`,
        action: 'Reset Demo',
      })
      if (isAgreed) reset.mutate()
    },
  }
}

export function useDeleteDemonstration() {
  const { refreshDemoStatus } = usePortalContext()
  const lead = useDemoMode()
  const { homeId } = useDemonstration()
  const client = useQueryClient()
  const deletion = useSave(() => carryOut({ customer_id: homeId!, reset: true, delete_only: true }), {
    success: 'Demo data has been permanently deleted.',
    failure: 'Failed to delete demo',
    async onSaved() {
      await lead(false)
      await refreshDemoStatus()
      await client.invalidateQueries({ queryKey: [KEY] })
      notify.dismiss(DEMONSTRATION_NOTICE)
    },
  })
  return {
    isDeleting: deletion.isPending,
    async remove() {
      if (!homeId) return
      const isAgreed = await confirm({
        title: 'Delete All Demo Data?',
        consequence:
          'This will permanently remove all demo branches, products, terminals, sales, and finance records. This cannot be undone. Your real data is not affected.',
        action: 'Delete Demo Data',
        destructive: true,
      })
      if (isAgreed) deletion.mutate()
    },
  }
}

const SWITCHED = 'Switched to Demo Mode — showing demo branches'

export function useDemoSwitch() {
  const { refreshDemoStatus } = usePortalContext()
  const lead = useDemoMode()
  const client = useQueryClient()
  return async (on: boolean) => {
    try {
      await lead(on)
    } catch (error) {
      notify.error(error)
      return
    }
    if (storedDemoMode() !== on) {
      notify.error('Somebody has deleted the demonstration meanwhile.')
      await refreshDemoStatus()
      await client.invalidateQueries({ queryKey: [KEY] })
      return
    }
    notify.success(on ? SWITCHED : 'Switched to Live Mode — showing real branches')
  }
}
