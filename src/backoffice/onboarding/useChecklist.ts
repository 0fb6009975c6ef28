import { useQuery } from '@tanstack/react-query'
import { useAuth } from '@/core/session/AuthProvider'
import { readChecklist } from './checklist'

export const CHECKLIST_KEY = 'onboarding-checklist'

/** The signed-in user's checklist; null for who didn't sign a company up. */
export function useChecklist() {
  const userId = useAuth().user?.id
  return useQuery({
    queryKey: [CHECKLIST_KEY, userId],
    queryFn: () => readChecklist(userId!),
    enabled: Boolean(userId),
    // The steps are done on other pages.
    staleTime: 0,
  })
}
