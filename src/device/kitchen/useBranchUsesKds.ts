import { useQuery } from '@tanstack/react-query'
import { readBranchUsesKds } from './kdsUsage'

/** Nobody mounts a kitchen display while the shop is open. */
const FRESH_MS = 10 * 60_000
const KEPT_MS = 60 * 60_000

/** Whether the branch uses a kitchen display; `data` is undefined until that is known. */
export const useBranchUsesKds = (branchId: string | null | undefined) =>
  useQuery({
    queryKey: ['kds-usage', 'branch', branchId],
    queryFn: () => readBranchUsesKds(branchId!),
    enabled: Boolean(branchId),
    staleTime: FRESH_MS,
    gcTime: KEPT_MS,
  })
