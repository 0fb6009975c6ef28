import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { callServerFunction } from '@/core/serverFunctions'
import type { Row } from '@/core/writes'
import { REGISTRATION_REQUIRED } from '@/device/proxyAnswers'
import { getTerminalAuth } from '@/device/terminalAuth'
import { isCallerRefused } from '@/shared/failures/failures'
import { withTimeout } from '@/shared/withTimeout'
import { type CatalogueRow, joinCatalogue, NothingListedError, productsOf } from './catalogueRows'
import { type ModifierCatalog, modifierGroupsByProduct } from './modifierGroups'
import { fetchPOSCatalogViaProxy } from './posCatalog'
import { readListedProducts, readListings, readModifierCatalog } from './readCatalogue'
import { lastFetched } from './storedCatalogue'

const NO_PRODUCTS =
  'No POS products were returned for this terminal. Complete Sync stopped so the Windows app does not overwrite local data with an empty catalog. Check branch product availability and terminal device trust.'

export interface BranchCatalogue {
  /** Never empty. Products lack their `modifier_groups` when nobody could say which they have. */
  rows: CatalogueRow[]
  /** Null when they have to be asked for. */
  departments: Row<'department_groups'>[] | null
  /** To be stored with the rows. */
  version?: string
  /** The tables beside the products that have changed; absent when nobody can say. */
  changedLists?: string[]
}

/** 10,000 products are 2 MB on the way, which the worst line that still works brings in this time. */
const FETCH_LIMIT_MS = 180_000

/**
 * Reads all that a branch sells: in the terminal's own name first, then for whoever is signed in. A line that stalls
 * is a failure too: callers let nobody else try while they wait.
 */
export const fetchCatalogue = (branchId: string, tenantId?: string | null): Promise<BranchCatalogue> =>
  withTimeout(fetchAnyWay(branchId, tenantId), FETCH_LIMIT_MS, 'downloading the catalogue')

async function fetchAnyWay(branchId: string, tenantId?: string | null): Promise<BranchCatalogue> {
  let refusal: unknown
  let hasAnswered = false
  if (getTerminalAuth({ branchId })) {
    try {
      const catalogue = await fetchAsTerminal(branchId, tenantId)
      if (catalogue.rows.length > 0) return catalogue
      hasAnswered = true
    } catch (error) {
      refusal = error
      const message = 'Trusted terminal catalog proxy failed — falling back to direct'
      logTerminalActivity('sync', message, error, 'warn')
    }
  }
  try {
    const [listings, products] = await Promise.all([readListings(branchId), readListedProducts(branchId)])
    const rows = joinCatalogue(listings, products)
    if (rows.length > 0) {
      return { rows: await addModifiers(rows, branchId, readModifierCatalog), departments: null }
    }
  } catch (error) {
    if (!isCallerRefused(error)) throw error
    if (!hasAnswered) refusal ??= new Error(REGISTRATION_REQUIRED)
  }
  throw refusal ?? new NothingListedError(NO_PRODUCTS)
}

async function fetchAsTerminal(branchId: string, tenantId?: string | null): Promise<BranchCatalogue> {
  const last = lastFetched(branchId)
  const catalog = await fetchPOSCatalogViaProxy(branchId, tenantId, last?.version)
  const { branchProducts, products, departments, modifierCatalog, version, changedProducts, changedLists } =
    catalog
  if (catalog.unchanged && last) return { rows: last.rows, departments: null, version, changedLists: [] }
  const counts = { branchProducts: branchProducts.length, products: products.length }
  logTerminalActivity('sync', 'Offline POS catalog fetched via trusted terminal proxy', counts, 'success')
  const rows = joinCatalogue(branchProducts, productsOf(catalog))
  if (changedProducts && last) {
    return { rows: putInto(last.rows, changedProducts, rows), departments, version, changedLists }
  }
  // Backends of an earlier release send no modifiers here.
  return { rows: modifierCatalog ? rows : await addModifiers(rows, branchId), departments, version }
}

/** Each changed product stands where it stood. One that no longer comes isn't sold any more. */
function putInto(known: CatalogueRow[], changed: readonly string[], rows: CatalogueRow[]): CatalogueRow[] {
  if (changed.length === 0) return known
  const gone = new Set(changed)
  const current = new Map(rows.map((row) => [row.id, row]))
  const kept = known.flatMap((row) => {
    if (!gone.has(row.product_id)) return [row]
    const now = current.get(row.id)
    current.delete(row.id)
    return now ? [now] : []
  })
  return [...kept, ...current.values()]
}

export async function addModifiers(
  rows: CatalogueRow[],
  branchId: string,
  readAsUser?: (branchId: string) => Promise<ModifierCatalog>,
): Promise<CatalogueRow[]> {
  try {
    const catalog = readAsUser
      ? await readAsUser(branchId).catch(() => readAsTerminal(rows, branchId))
      : await readAsTerminal(rows, branchId)
    const groupsOf = modifierGroupsByProduct(catalog)
    return rows.map((row) => ({
      ...row,
      product: { ...row.product, modifier_groups: groupsOf.get(row.product_id) ?? [] },
    }))
  } catch (error) {
    logTerminalActivity('sync', 'Offline modifier cache skipped', error, 'warn')
    return rows
  }
}

async function readAsTerminal(rows: CatalogueRow[], branchId: string): Promise<ModifierCatalog> {
  const terminalAuth = getTerminalAuth({ branchId })
  if (!terminalAuth) throw new Error(REGISTRATION_REQUIRED)
  const { modifierCatalog } = await callServerFunction(
    'terminal-bootstrap-data',
    { ...terminalAuth, includeModifiers: true, productIds: rows.map(({ product_id }) => product_id) },
    { fallback: 'modifier bootstrap failed', mustConfirm: true },
  )
  return modifierCatalog!
}
