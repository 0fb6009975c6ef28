import { useQuery } from '@tanstack/react-query'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { readSandboxBranch } from './sandbox'

export const SANDBOX_KEY = 'sandbox-branch'

/** The branch in scope, and whether it is being tried out. Nothing where there is none or it can't be read. */
export function useSandboxBranch() {
  const { branchId } = usePortalContext().context
  return useQuery({
    queryKey: [SANDBOX_KEY, branchId],
    queryFn: () => readSandboxBranch(branchId!),
    enabled: Boolean(branchId),
  }).data
}
