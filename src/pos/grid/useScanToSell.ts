import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { isOptionEnabled, readCompanyOptions } from '@/device/options/companyOptions'
import { cacheScanToSell, loadCachedScanToSell, SCAN_TO_SELL_OPTION } from '../catalogue/scanToSell'

const OPTIONS_FRESH_MS = 5 * 60_000

/**
 * Whether every product must be scanned before it is sold. Settled once, when the company's options are known: the rule
 * must not change under the cashier's hands. Without a line the till goes by what it knew last.
 */
export function useScanToSell(tenantId: string | null | undefined, branchId: string | null | undefined) {
  const [remembered] = useState(() => loadCachedScanToSell(tenantId)?.enabled ?? false)
  const [settled, settle] = useState<boolean | null>(null)
  const { data: options } = useQuery({
    queryKey: ['company-options', tenantId],
    queryFn: () => readCompanyOptions(tenantId!),
    enabled: Boolean(tenantId),
    staleTime: OPTIONS_FRESH_MS,
  })
  const current = options?.length ? isOptionEnabled(options, SCAN_TO_SELL_OPTION, branchId) : null
  useEffect(() => {
    if (!tenantId || current === null) return
    cacheScanToSell({ tenantId, enabled: current })
    settle((before) => before ?? current)
  }, [tenantId, current])
  return Boolean(tenantId) && (settled ?? remembered)
}
