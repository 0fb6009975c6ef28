import { useQueryClient } from '@tanstack/react-query'
import { usePortalContext } from '@/core/portal/PortalProvider'

/** The header names the company as it was called when its place was opened, and so do the places visited before. */
export function useRenameCompany(): (name: string) => void {
  const { context, setContext } = usePortalContext()
  const queryClient = useQueryClient()
  return (name) => {
    if (name === context.tenantName) return
    queryClient.removeQueries({ queryKey: ['place'] })
    queryClient.removeQueries({ queryKey: ['own-places'] })
    setContext({ ...context, tenantName: name })
  }
}
