import { type RefObject, useCallback, useEffect, useEffectEvent, useRef } from 'react'
import { useBlocker } from 'react-router'
import { confirm } from '@/ui/layers/confirm'
import { LEADS_AWAY } from '@/ui/useAddress'

export const askToDiscard = () =>
  confirm({
    title: 'Discard your changes?',
    consequence: 'What you have typed here has not been saved.',
    action: 'Discard',
    cancel: 'Keep editing',
    destructive: true,
  })

/** Asks what is inside a dialog before that closes. */
export type CloseGuard = RefObject<(() => Promise<boolean>) | null>

export const mayClose = (guard: CloseGuard) => guard.current?.() ?? true

/**
 * Asks before typed work is thrown away by a link, the menu, Back or a reload. Dialogs ask by themselves before they
 * close: `mayLeave`, which a dialog around the work finds in its `CloseGuard`. After `letGo` the way is free until something is typed again.
 */
export function useLeaveGuard(isDirty: boolean, dialog?: CloseGuard) {
  const isFree = useRef(false)
  useEffect(() => {
    if (isDirty) isFree.current = false
  }, [isDirty])

  // Lists and filters rewrite the address where they stand, and so does who is signed out.
  const blocker = useBlocker(
    ({ historyAction, nextLocation }) =>
      isDirty && !isFree.current && (historyAction !== 'REPLACE' || nextLocation.state === LEADS_AWAY),
  )
  const ask = useEffectEvent(async () => {
    if (await askToDiscard()) blocker.proceed?.()
    else blocker.reset?.()
  })
  useEffect(() => {
    if (blocker.state === 'blocked') void ask()
  }, [blocker.state])

  useEffect(() => {
    if (!isDirty) return
    const hold = (event: BeforeUnloadEvent) => event.preventDefault()
    window.addEventListener('beforeunload', hold)
    return () => window.removeEventListener('beforeunload', hold)
  }, [isDirty])

  const letGo = useCallback(() => {
    isFree.current = true
  }, [])
  const mayLeave = useCallback(async () => {
    if (isDirty && !isFree.current && !(await askToDiscard())) return false
    isFree.current = true
    return true
  }, [isDirty])
  useEffect(() => {
    if (!dialog) return
    dialog.current = mayLeave
    return () => {
      dialog.current = null
    }
  }, [dialog, mayLeave])
  return { mayLeave, letGo }
}
