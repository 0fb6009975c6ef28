import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useRef } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { showProblem } from '@/auth/problem'
import { backendClient } from '@/core/backendClient'
import { usePortalContext } from '@/core/portal/PortalProvider'
import type { PortalScope } from '@/core/portal/portalScope'
import { useAuth } from '@/core/session/AuthProvider'
import { notify } from '@/ui/layers/toast'
import { isSameScope } from '../navigation/useNavigation'
import { tabPath } from '../tabs/officePage'
import {
  hasNothingLeft,
  isTakenAway,
  type Rights,
  type RightsWatch,
  watchRights,
  worksAt,
} from './rightsWatch'
import { forgetCachedUser } from './usersCache'

/** One at a time, and until it is read: who is away from the screen must still find out why it has changed. */
const MESSAGE = { id: 'rights', duration: Number.POSITIVE_INFINITY, closeButton: true }

/** Keeps an open page of the back office to what its person may do now, and tells them of every change. */
export function useRightsWatch(): void {
  const { user, signOut } = useAuth()
  const { context, chooseAgain, isDemoMode, refreshDemoStatus } = usePortalContext()
  const queryClient = useQueryClient()
  const navigate = useNavigate()
  const { key: page } = useLocation()
  const userId = user?.id
  const watch = useRef<RightsWatch>(undefined)

  /** Lets in who had no access before: nothing of his can be lost. */
  async function begin(now: Rights) {
    const place = await chooseAgain()
    const { error } = await backendClient.auth.refreshSession()
    if (error) throw error
    await queryClient.resetQueries()
    if (!hasNothingLeft(now)) notify.success(`You now have access to ${nameOf(place)}`)
  }

  const follow = useEffectEvent(async (now: Rights, before: Rights) => {
    await forgetCachedUser(userId!)
    if (hasNothingLeft(before)) return begin(now)
    if (hasNothingLeft(now)) {
      await signOut()
      queryClient.clear()
      showProblem('You were signed out: your access was taken away', {
        ...MESSAGE,
        description: 'If this is a mistake, ask your administrator.',
      })
      return
    }
    const isStillHere = now.role === before.role && worksAt(now, context)
    const place = isStillHere ? context : await chooseAgain()
    const hasMoved = !isSameScope(place, context)
    if (hasMoved) navigate(tabPath('overview'), { replace: true })
    // The role is read again with each renewal.
    const { error } = await backendClient.auth.refreshSession()
    if (error) throw error
    // What somebody has only gained must not cost them the form that they are filling in.
    void (isTakenAway(before, now) ? queryClient.resetQueries() : queryClient.invalidateQueries())
    notify.warning(
      worksAt(now, context) ? 'Your rights have changed' : `You no longer have access to ${nameOf(context)}`,
      {
        ...MESSAGE,
        description: hasMoved
          ? `You are now at ${nameOf(place)}. What you had not saved is lost.`
          : 'The page now shows what you may do.',
      },
    )
  })

  const lookAfterTraining = useEffectEvent(async ({ trainings }: Rights) => {
    if (isDemoMode && context.tenantId && !trainings?.includes(context.tenantId)) await refreshDemoStatus()
  })

  useEffect(() => {
    if (!userId) return
    watch.current = watchRights(userId, follow, lookAfterTraining)
    return () => watch.current?.stop()
  }, [userId])

  // Its lists would be empty without a word.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page is the reason to ask
  useEffect(() => void watch.current?.ask(), [page])
}

const nameOf = ({ branchName, tenantName }: PortalScope) => branchName ?? tenantName ?? 'the platform'
