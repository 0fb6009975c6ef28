/*
 * Gives components the branch's slip printers, from the proxy or, if that fails, from the cached
 * list.
 */
import { useQuery } from '@tanstack/react-query'
import { type BranchPrinter, loadCachedBranchPrinters } from '../branchPrinters'
import { takesSlips } from '../kitchen/slipPrinter'
import { fetchBranchPrintersViaProxy } from '../kitchen/terminalProxyPrinters'

/**
 * One shared array keeps the result's identity the same between renders while there is no data. A
 * new one each time would rerun effects that depend on it.
 */
const NONE: readonly BranchPrinter[] = []

/** Those of the branch that slips may be moved to. */
export function useSlipPrinters(branchId: string, isNeeded = true): readonly BranchPrinter[] {
  const { data } = useQuery({
    queryKey: ['branch_printers', branchId, 'slips'],
    queryFn: async () => {
      const known = await fetchBranchPrintersViaProxy(branchId).catch(() =>
        loadCachedBranchPrinters(branchId),
      )
      return known.filter(takesSlips)
    },
    enabled: isNeeded,
  })
  return data ?? NONE
}
