import { type QueryClient, useQueries, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useMemo } from 'react'
import { useOnline } from '@/core/connectivity/useOnline'
import type { PartialPlace } from '@/core/place'
import { useAuth } from '@/core/session/AuthProvider'
import { logTerminalActivity } from '../activityLog/activityLog'
import { isNoConnection } from '../queue/uploadErrors'
import { getTerminalAuth } from '../terminalAuth'
import { followCatalogue, heardCount } from './catalogueNews'
import { type CatalogueRow, NothingListedError } from './catalogueRows'
import { type BranchCatalogue, fetchCatalogue } from './fetchCatalogue'
import { betweenCustomers, type Customers, keepTilesFor } from './steadyTiles'
import {
  CATALOGUE_CACHED,
  type CatalogueCached,
  lastFetched,
  mergeCatalogue,
  readStoredCatalogue,
  storeCatalogue,
} from './storedCatalogue'

export interface CataloguePlace extends PartialPlace {
  cashSessionId?: string | null
}

/** Screens that change products or listings ask for a reload by one of these names. */
const RELOADED_BY = ['pos-products', 'products-and-variants']

const FRESH_MS = 60_000
const RETRIES = 5
const LONGEST_PAUSE_MS = 15_000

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
      RELOADED_BY.map((name) => ({
        queryKey: [name, branchId, cashSessionId ?? 'auth'],
        queryFn: () => refresh(queryClient, branchId!, tenantId!),
        enabled: Boolean(branchId && tenantId && mayAsk),
        staleTime: FRESH_MS,
        refetchOnWindowFocus: false,
        refetchOnMount: ({ state }: { state: { isInvalidated: boolean } }) => state.isInvalidated,
        refetchOnReconnect: 'always' as const,
        retry: (failures: number) => failures < RETRIES && !hasStoredRows(queryClient, branchId!),
        retryDelay: (failures: number) => Math.min(1000 * 2 ** failures, LONGEST_PAUSE_MS),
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

/** Its own answers carry a code. A guest network's page and a line that has just gone don't. */
const isAnswer = (error: object): boolean =>
  error instanceof Error ? !isNoConnection(error) : Boolean((error as { code?: string }).code)

const isFailedRead = ({ queryKey, state }: { queryKey: readonly unknown[]; state: { status: string } }) =>
  RELOADED_BY.includes(String(queryKey[0])) && state.status === 'error'

const storedCatalogue = (branchId: string) => ({
  queryKey: ['stored-catalogue', branchId],
  queryFn: () => readStoredCatalogue(branchId),
  staleTime: Number.POSITIVE_INFINITY,
  // The rows are compared already, and 10,000 take a while.
  structuralSharing: false as const,
})

/** Asked of the cache: whoever retries has the functions of the moment at which he began. */
const hasStoredRows = (queryClient: QueryClient, branchId: string) =>
  Boolean(queryClient.getQueryData<CatalogueRow[]>(storedCatalogue(branchId).queryKey)?.length)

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

const running = new Map<string, Promise<number>>()

/** Both names ask when a till opens, for the same rows. Gives the time, for the rows go into the stored catalogue. */
function refresh(queryClient: QueryClient, branchId: string, tenantId: string): Promise<number> {
  const present = running.get(branchId)
  if (present) return present
  const request = bringUpToDate(queryClient, branchId, tenantId)
    .then(() => Date.now())
    .finally(() => running.delete(branchId))
  running.set(branchId, request)
  return request
}

/** The queries that hold the prices and codes of units. */
const OF_UNITS = ['pos-product-units', 'scan-to-sell-barcodes']

async function bringUpToDate(queryClient: QueryClient, branchId: string, tenantId: string): Promise<void> {
  const heard = heardCount(branchId)
  const fetched = await fetchCatalogue(branchId, tenantId).catch(async (error) => {
    const isNewShop =
      error instanceof NothingListedError &&
      (await queryClient.ensureQueryData(storedCatalogue(branchId))).length === 0
    if (!isNewShop) throw error
  })
  if (fetched) await takeOver(queryClient, branchId, fetched)
  // What has changed since it was asked for may be missing.
  if (heardCount(branchId) > heard) await bringUpToDate(queryClient, branchId, tenantId)
}

async function takeOver(
  queryClient: QueryClient,
  branchId: string,
  { rows, version, changedLists = [] }: BranchCatalogue,
): Promise<void> {
  const current = await mergeCatalogue(branchId, rows)
  queryClient.setQueryData(storedCatalogue(branchId).queryKey, current)
  const refresh = (list: string) => void queryClient.invalidateQueries({ queryKey: [list] })
  if (changedLists.includes('product_units')) for (const list of OF_UNITS) refresh(list)
  if (changedLists.includes('department_groups')) betweenCustomers(() => refresh('pos-departments-check'))
  if (changedLists.includes('combos')) betweenCustomers(() => refresh('pos-combos'))
  // A till that can't keep them still sells them.
  await storeCatalogue(branchId, current, version).catch((error) =>
    logTerminalActivity('sync', 'The catalogue could not be kept on this device', error, 'error'),
  )
}

/** Lets an open till ask a new price within seconds. For the one place that stays for as long as the till is open. */
export function useCatalogueNews(branchId: string | null | undefined, customers: Customers): void {
  const queryClient = useQueryClient()
  useEffect(() => keepTilesFor(customers), [customers])
  useEffect(() => {
    if (!branchId) return
    return followCatalogue(branchId, () => {
      const isKnown = Number(lastFetched(branchId)?.version) === heardCount(branchId)
      if (!isKnown) void queryClient.refetchQueries({ queryKey: [RELOADED_BY[0], branchId] })
    })
  }, [branchId, queryClient])
}
