import { useQuery } from '@tanstack/react-query'
import { readExtras, replaceCatalogExtras } from '@/device/storedExtras'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch } from '@/device/terminalProxy'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import type { Department } from '@/terminal/catalogue/catalogueView'
import { TILE_ORDER_TTL_MS } from '../catalogue/productGrid'
import { totalsByDepartment } from './departmentTree'

const FRESH_MS = 5 * 60_000
const FAVOURITE_ITEMS = 15

interface SoldProduct {
  product_id: string
  quantity: number
}

/** What the branch has sold of each product lately, most first. Null until anybody knows. */
export type SoldQuantities = ReadonlyMap<string, number> | null

const toMap = (sold: SoldProduct[]) => new Map(sold.map(({ product_id, quantity }) => [product_id, quantity]))

export function useSoldQuantities(branchId: string | null | undefined): SoldQuantities {
  const enabled = Boolean(branchId)
  const kept = useQuery({
    queryKey: ['kept-best-sellers', branchId],
    queryFn: () => readExtras<SoldProduct>('best_sellers', branchId),
    select: toMap,
    enabled,
  })
  const current = useQuery({
    queryKey: ['pos-fav-sales-qty', branchId],
    queryFn: () => readBestSellers(branchId!),
    select: toMap,
    staleTime: FRESH_MS,
    enabled,
  })
  return current.data ?? (kept.data?.size ? kept.data : null)
}

async function readBestSellers(branchId: string): Promise<SoldProduct[]> {
  const { products } = await askForBranch('fetch_best_sellers', branchId, getTerminalAuth({ branchId }), {})
  // Else the favourites would be others as soon as the line is gone.
  await replaceCatalogExtras(
    'best_sellers',
    branchId,
    products.map((product) => ({ ...product })),
  ).catch(() => {})
  return products
}

/** The best sellers that are still in the catalogue, filled up with the catalogue's first products. */
export function favouriteItems(rows: readonly CatalogueRow[], sold: SoldQuantities): CatalogueRow[] {
  const known = new Map(rows.map((row) => [row.product.id, row]))
  const best = [...(sold ?? [])].sort(([, one], [, other]) => other - one)
  const chosen = new Set<CatalogueRow>()
  for (const row of [...best.map(([id]) => known.get(id)), ...rows]) {
    if (chosen.size === FAVOURITE_ITEMS) break
    if (row) chosen.add(known.get(row.product.id)!)
  }
  return [...chosen]
}

/** Those that sell come first, whatever stands in departments below them counted. */
export function favouriteDepartments<Shown extends Department>(
  shown: readonly Shown[],
  departments: readonly Department[],
  rows: readonly CatalogueRow[],
  sold: SoldQuantities,
): Shown[] {
  const totals = totalsByDepartment(shown, departments, rows, ({ product }) => sold?.get(product.id) ?? 0)
  return shown.toSorted((one, other) => (totals.get(other.id) ?? 0) - (totals.get(one.id) ?? 0))
}

/**
 * The order in which the tiles were first shown, kept for a week: tiles that move every day can't be found blindly.
 * New ones come behind.
 */
export function rememberTileOrder(key: string, ids: readonly string[]): string[] {
  if (ids.length === 0) return []
  try {
    const stored = JSON.parse(localStorage.getItem(key) ?? 'null') as { ids?: string[]; ts?: number } | null
    if (Array.isArray(stored?.ids) && Date.now() - Number(stored.ts) < TILE_ORDER_TTL_MS) {
      const remembered = stored.ids.filter((id) => ids.includes(id))
      return [...remembered, ...ids.filter((id) => !remembered.includes(id))]
    }
    localStorage.setItem(key, JSON.stringify({ ids, ts: Date.now() }))
  } catch {
    // The device keeps nothing; the order of today is as good.
  }
  return [...ids]
}
