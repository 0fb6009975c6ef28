import type { QueryClient } from '@tanstack/react-query'
import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { followCatalogue, heardCount } from './catalogueNews'
import { type CatalogueRow, NothingListedError } from './catalogueRows'
import { type BranchCatalogue, fetchCatalogue } from './fetchCatalogue'
import { keepCombos } from './offlineExtras'
import { betweenCustomers } from './steadyTiles'
import { lastFetched, mergeCatalogue, readStoredCatalogue, storeCatalogue } from './storedCatalogue'

/*
 * How the catalogue in a page's query cache stays that of the backend.
 */

/** Screens that change products or listings ask for a reload by one of these names. */
const RELOADED_BY = ['pos-products', 'products-and-variants']

const FRESH_MS = 60_000
const RETRIES = 5
const LONGEST_PAUSE_MS = 15_000

export const storedCatalogue = (branchId: string) => ({
  queryKey: ['stored-catalogue', branchId],
  queryFn: () => readStoredCatalogue(branchId),
  staleTime: Number.POSITIVE_INFINITY,
  // The rows are compared already, and 10,000 take a while.
  structuralSharing: false as const,
})

/** Whoever observes these keeps the stored catalogue up to date. */
export const catalogueReads = (
  queryClient: QueryClient,
  branchId: string,
  tenantId: string,
  asker = 'auth',
) =>
  RELOADED_BY.map((name) => ({
    queryKey: [name, branchId, asker],
    queryFn: () => refresh(queryClient, branchId, tenantId),
    staleTime: FRESH_MS,
    refetchOnWindowFocus: false,
    refetchOnMount: ({ state }: { state: { isInvalidated: boolean } }) => state.isInvalidated,
    refetchOnReconnect: 'always' as const,
    retry: (failures: number) => failures < RETRIES && !hasStoredRows(queryClient, branchId),
    retryDelay: (failures: number) => Math.min(1000 * 2 ** failures, LONGEST_PAUSE_MS),
  }))

/** Asked of the cache: whoever retries has the functions of the moment at which he began. */
const hasStoredRows = (queryClient: QueryClient, branchId: string) =>
  Boolean(queryClient.getQueryData<CatalogueRow[]>(storedCatalogue(branchId).queryKey)?.length)

export const isFailedRead = ({
  queryKey,
  state,
}: {
  queryKey: readonly unknown[]
  state: { status: string }
}) => RELOADED_BY.includes(String(queryKey[0])) && state.status === 'error'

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

/** The queries that hold what combos there are, and what can be chosen in them. */
const OF_COMBOS = ['pos-combos', 'combo-groups']

const COMBO_TABLES = ['combos', 'combo_groups', 'combo_group_items']

/** What the office sets for tills, and the queries that hold it. */
const SETTING_TABLES = [
  'branches',
  'customers',
  'receipt_templates',
  'loyalty_settings',
  'branch_printers',
  'zapper_config',
  'yoco_config',
]
const OF_SETTINGS = [
  'terminal-bootstrap',
  'branch-details',
  'customer-branding',
  'loyalty-settings',
  'receipt-template',
  'zapper-config',
  'yoco-config',
]

async function bringUpToDate(queryClient: QueryClient, branchId: string, tenantId: string): Promise<void> {
  const heard = heardCount(branchId)
  const fetched = await fetchCatalogue(branchId, tenantId).catch(async (error) => {
    const isNewShop =
      error instanceof NothingListedError &&
      (await queryClient.ensureQueryData(storedCatalogue(branchId))).length === 0
    if (!isNewShop) throw error
  })
  if (fetched) await takeOver(queryClient, branchId, tenantId, fetched)
  // What has changed since it was asked for may be missing.
  if (heardCount(branchId) > heard) await bringUpToDate(queryClient, branchId, tenantId)
}

async function takeOver(
  queryClient: QueryClient,
  branchId: string,
  tenantId: string,
  { rows, version, changedLists }: BranchCatalogue,
): Promise<void> {
  const current = await mergeCatalogue(branchId, rows)
  queryClient.setQueryData(storedCatalogue(branchId).queryKey, current)
  const refresh = (list: string) => void queryClient.invalidateQueries({ queryKey: [list] })
  const isChanged = (list: string) => changedLists?.includes(list)
  if (isChanged('product_units')) for (const list of OF_UNITS) refresh(list)
  if (isChanged('department_groups')) betweenCustomers(() => refresh('pos-departments-check'))
  // Whoever can't say what has changed may have changed these too.
  if (!changedLists || SETTING_TABLES.some(isChanged)) for (const list of OF_SETTINGS) refresh(list)
  if (COMBO_TABLES.some(isChanged)) betweenCustomers(() => renewCombos(queryClient, branchId, tenantId))
  // A branch offers the combos whose goods it lists.
  else if (isChanged('branch_products')) {
    betweenCustomers(() => {
      for (const list of OF_COMBOS) refresh(list)
    })
  }
  // A till that can't keep them still sells them.
  await storeCatalogue(branchId, current, version).catch((error) =>
    logTerminalActivity('sync', 'The catalogue could not be kept on this device', error, 'error'),
  )
}

/** By branch. One after the other, or a late answer would bring back what the next one has replaced. */
const renewals = new Map<string, Promise<void>>()
const owedCombos = new Map<string, ReturnType<typeof setTimeout>>()

const COMBOS_AGAIN_MS = 10_000

function renewCombos(queryClient: QueryClient, branchId: string, tenantId: string): void {
  const before = renewals.get(branchId) ?? Promise.resolve()
  renewals.set(
    branchId,
    before.then(() => keepNewCombos(queryClient, branchId, tenantId)),
  )
}

/** What a combo of one product holds is looked up on the device, so that copy is renewed too. */
async function keepNewCombos(queryClient: QueryClient, branchId: string, tenantId: string): Promise<void> {
  const isOffering = queryClient.getQueriesData({ queryKey: ['pos-combos'] }).length > 0
  if (!isOffering) return
  clearTimeout(owedCombos.get(branchId))
  await keepCombos(branchId, tenantId).then(
    () => owedCombos.delete(branchId),
    (error) => {
      if (!owedCombos.has(branchId)) {
        logTerminalActivity('sync', 'The combos could not be kept on this device', error, 'warn')
      }
      // Nobody tells of the change a second time, and the till would go on selling at the old price.
      const again = () => betweenCustomers(() => renewCombos(queryClient, branchId, tenantId))
      owedCombos.set(branchId, setTimeout(again, COMBOS_AGAIN_MS))
    },
  )
  for (const list of OF_COMBOS) {
    void queryClient.invalidateQueries({ queryKey: [list] })
  }
}

/** Fetches each change that the backend tells of, until it is told to stop. */
export const fetchNews = (queryClient: QueryClient, branchId: string): (() => void) =>
  followCatalogue(branchId, async () => {
    const isKnown = Number(lastFetched(branchId)?.version) >= heardCount(branchId)
    const queryKey = [RELOADED_BY[0], branchId]
    if (!isKnown) await queryClient.refetchQueries({ queryKey }, { throwOnError: true })
  })
