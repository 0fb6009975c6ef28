/*
 * Answers for React screens whether a feature is on, from one cached query per company that its
 * callers share. Until rows have arrived the answers are the defaults; `isLoading` tells that
 * state apart.
 */
import { useQuery } from '@tanstack/react-query'
import { useCallback } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { type CompanyOptionRow, isOptionEnabled, readCompanyOptions } from './companyOptions'
import type { CompanyOptionKey } from './companyOptionsRegistry'

const FRESH_MS = 5 * 60_000

/**
 * One array for all renders, so `options` keeps its identity while there is no data.
 */
const NO_ROWS: CompanyOptionRow[] = []

export function useCompanyOptions() {
  const { tenantId } = usePortalContext().context
  const { data, isLoading } = useQuery({
    queryKey: ['company-options', tenantId],
    // `enabled` below holds the query back until there is a tenant.
    queryFn: () => readCompanyOptions(tenantId!),
    enabled: Boolean(tenantId),
    staleTime: FRESH_MS,
    retry: 1,
  })
  const isEnabled = useCallback(
    (key: string, branchId?: string | null) => isOptionEnabled(data, key, branchId),
    [data],
  )
  return { isEnabled, isLoading, options: data ?? NO_ROWS }
}

/** Whether the branch in which the user works has the feature. */
export function useCompanyOption(key: CompanyOptionKey): boolean {
  const { branchId } = usePortalContext().context
  return useCompanyOptions().isEnabled(key, branchId)
}
