import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { PROFILE_UPDATED, readProfile } from './profile'

/** Name and photo of the person who is signed in, also after he has changed them. */
export function useOwnProfile(userId?: string) {
  const queryClient = useQueryClient()
  useEffect(() => {
    const reload = () => void queryClient.invalidateQueries({ queryKey: ['own-profile'] })
    window.addEventListener(PROFILE_UPDATED, reload)
    return () => window.removeEventListener(PROFILE_UPDATED, reload)
  }, [queryClient])
  return useQuery({
    queryKey: ['own-profile', userId],
    queryFn: () => readProfile(userId!),
    enabled: Boolean(userId),
  })
}
