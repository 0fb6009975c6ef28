import { useQuery } from '@tanstack/react-query'
import { useAuth } from '@/core/session/AuthProvider'
import { readRights } from './rightsWatch'

/**
 * All that whoever is signed in holds, for what depends on a place: `mayAdminister`, `runsCompany` and `worksAt` answer from it.
 * Null where nobody says.
 */
export function useOwnRights() {
  const userId = useAuth().user?.id
  return useQuery({
    queryKey: ['own-rights', userId],
    queryFn: () => readRights(userId!),
    enabled: userId !== undefined,
  })
}
