import { useQuery } from '@tanstack/react-query'
import { useAuth } from '@/core/session/AuthProvider'
import { readChecklist, withFirstSale } from '@/frame/onboarding/checklist'
import { storedJson } from '@/shared/stored'

export const CHECKLIST_KEY = 'onboarding-checklist'

/** What the browser read last. */
const LAST_KEY = 'tillora-onboarding-checklist'

type Checklist = Awaited<ReturnType<typeof readChecklist>>

/** The signed-in user's checklist; null for who didn't sign a company up. */
export function useChecklist() {
  const userId = useAuth().user?.id
  return useQuery({
    queryKey: [CHECKLIST_KEY, userId],
    queryFn: async () => {
      const checklist = await withFirstSale(await readChecklist(userId!))
      storeLast(checklist)
      return checklist
    },
    enabled: Boolean(userId),
    // It stands at the head of pages: coming later, it would push them down under the finger.
    placeholderData: () => storedLast(userId),
    // The steps are done on other pages.
    staleTime: 0,
  })
}

function storedLast(userId?: string): Checklist | undefined {
  const last = storedJson<Checklist>(LAST_KEY, null)
  return last?.user_id === userId ? last : undefined
}

function storeLast(checklist: Checklist): void {
  try {
    if (checklist) localStorage.setItem(LAST_KEY, JSON.stringify(checklist))
    else localStorage.removeItem(LAST_KEY)
  } catch {
    // With a full store, the page moves once.
  }
}
