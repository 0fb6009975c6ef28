import { useQueries, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useMemo } from 'react'
import { useOnline } from '@/core/connectivity/useOnline'
import type { PartialPlace } from '@/core/place'
import { useAuth } from '@/core/session/AuthProvider'
import { getTerminalAuth } from '@/device/terminalAuth'
import { isAnswer } from './catalogueNews'
import type { CatalogueRow } from './catalogueRows'
import { catalogueReads, fetchNews, isFailedRead, storedCatalogue } from './freshCatalogue'
import { type Customers, keepTilesFor } from './steadyTiles'
import { CATALOGUE_CACHED, type CatalogueCached } from './storedCatalogue'

export interface CataloguePlace extends PartialPlace {
  cashSessionId?: string | null
}

const NO_ROWS: CatalogueRow[] = []

/**
 * What the branch sells: from the device at once, and brought up to date from the backend behind it. Both come
 * through the same list, so the till shows what the next start without a line will show.
 */
export function useCatalogueRows({ branchId, tenantId, cashSessionId }: CataloguePlace) {
  const queryClient = useQueryClient()
  const { session } = useAuth()
  const isOnline = useOnline()
  const stored = useQuery({ ...storedCatalogue(branchId ?? ''), enabled: Boolean(branchId) })
  const rows = stored.data ?? NO_ROWS
  useReloadAfterDownload(branchId)

  const mayAsk = Boolean(session || cashSessionId || (branchId && getTerminalAuth({ branchId })))
  // The same list at every key of a search: a new one is compared and observed anew.
  const queries = useMemo(
    () =>
      catalogueReads(queryClient, branchId!, tenantId!, cashSessionId ?? undefined).map((read) => ({
        ...read,
        enabled: Boolean(branchId && tenantId && mayAsk),
      })),
    [queryClient, branchId, tenantId, cashSessionId, mayAsk],
  )
  const reads = useQueries({ queries })
  const error = reads.find((read) => read.error)?.error ?? null
  const refetch = () => Promise.all(reads.map((read) => read.refetch()))

  // A renewed sign-in may read what the expired one could not.
  const token = session?.access_token
  useEffect(() => {
    if (token) void queryClient.refetchQueries({ predicate: isFailedRead })
  }, [token, queryClient])

  const hasRows = rows.length > 0
  const isUnreachable = !isOnline || (error !== null && !isAnswer(error))
  // What the device has is still being read: it may be all that the till needs.
  const failure = stored.isLoading ? null : error
  const isCurrent = isOnline && !error && reads.every((read) => read.isSuccess)
  return {
    rows,
    /** The backend has confirmed these rows since the page was opened. */
    isCurrent,
    isUsingOfflineCatalog: hasRows && !isCurrent,
    catalogError: hasRows && isUnreachable ? new Error('Offline — using cached catalog') : failure,
    isCatalogLoading: stored.isLoading || reads.some((read) => read.isFetching),
    refetchCatalog: refetch,
  }
}

function useReloadAfterDownload(branchId: string | null | undefined): void {
  const queryClient = useQueryClient()
  useEffect(() => {
    const reload = (event: Event) => {
      const { detail } = event as CustomEvent<Partial<CatalogueCached> | null>
      if (detail?.branchId && detail.branchId !== branchId) return
      void queryClient.invalidateQueries({ queryKey: ['stored-catalogue', branchId] })
    }
    window.addEventListener(CATALOGUE_CACHED, reload)
    return () => window.removeEventListener(CATALOGUE_CACHED, reload)
  }, [branchId, queryClient])
}

/** Lets an open till ask a new price within seconds. For the one place that stays for as long as the till is open. */
export function useCatalogueNews(branchId: string | null | undefined, customers: Customers): void {
  const queryClient = useQueryClient()
  useEffect(() => keepTilesFor(customers), [customers])
  useEffect(() => {
    if (!branchId) return
    return fetchNews(queryClient, branchId)
  }, [branchId, queryClient])
}
