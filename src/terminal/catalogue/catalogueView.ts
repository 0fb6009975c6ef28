import type { Row } from '@/core/writes'
import { groupBy } from '@/shared/groupBy'
import type { CatalogueRow } from './catalogueRows'

export type SortMode = 'manual' | 'az' | 'za'

export const POS_SORT_MODE_KEY = 'pos.sortMode'

export function readSortMode(): SortMode {
  try {
    const stored = localStorage.getItem(POS_SORT_MODE_KEY)
    return stored === 'az' || stored === 'za' ? stored : 'manual'
  } catch {
    return 'manual'
  }
}

export function storeSortMode(mode: SortMode): void {
  try {
    localStorage.setItem(POS_SORT_MODE_KEY, mode)
  } catch {
    // It lasts until the till is closed.
  }
}

/** Sorting 10,000 names with it takes a tenth of the time that `localeCompare` needs. */
const { compare } = new Intl.Collator()

const byName = (one: CatalogueRow, other: CatalogueRow) => compare(one.product.name, other.product.name)

const LAST = 999_999

/** By place, as somebody has arranged the tiles. Those without one stand behind, as their products do. */
export const byPlace = (one: CatalogueRow, other: CatalogueRow): number =>
  (one.button_position ?? LAST) - (other.button_position ?? LAST) ||
  (one.product.display_order ?? LAST) - (other.product.display_order ?? LAST) ||
  byName(one, other)

const ORDERS: Record<SortMode, (one: CatalogueRow, other: CatalogueRow) => number> = {
  az: byName,
  za: (one, other) => byName(other, one),
  manual: byPlace,
}

const sorted = new WeakMap<readonly CatalogueRow[], Map<SortMode, CatalogueRow[]>>()

/** Done once for a list: with 10,000 products it takes a till a tenth of a second, and the first one to ask waits. */
export function sortCatalogue(rows: readonly CatalogueRow[], mode: SortMode): CatalogueRow[] {
  const known = sorted.get(rows) ?? new Map<SortMode, CatalogueRow[]>()
  sorted.set(rows, known)
  const present = known.get(mode) ?? rows.toSorted(ORDERS[mode])
  known.set(mode, present)
  return present
}

export type Department = Pick<Row<'department_groups'>, 'id' | 'name' | 'parent_id' | 'show_on_pos'>

/** The department and all below it. */
export function withDescendants(departments: readonly Department[], id: string): Set<string> {
  const children = groupBy(departments, ({ parent_id }) => parent_id)
  // A set: departments that are each other's parents must not keep the till busy for ever.
  const found = new Set([id])
  for (const parent of found) for (const child of children.get(parent) ?? []) found.add(child.id)
  return found
}

export interface CatalogueFilter {
  /** Null for all. */
  departments: ReadonlySet<string> | null
  category: string | null
  search: string
}

interface SearchIndex {
  /** What each row can be found by, in lower case and one after the other. */
  text: string
  /** Where each row's part ends. */
  ends: Uint32Array
}

const indexes = new WeakMap<readonly CatalogueRow[], SearchIndex>()

/**
 * Made once for a list: looking through one long text takes a till a twentieth of the time that 10,000 short ones
 * take, and it does so at every key.
 */
function searchIndex(rows: readonly CatalogueRow[]): SearchIndex {
  let index = indexes.get(rows)
  if (!index) {
    const ends = new Uint32Array(rows.length)
    let text = ''
    rows.forEach(({ product }, at) => {
      const { name, barcode, plu_code, sku } = product
      text += `${name}\n${barcode ?? ''}\n${plu_code ?? ''}\n${sku ?? ''}`.toLowerCase()
      text += '\n'
      ends[at] = text.length
    })
    index = { text, ends }
    indexes.set(rows, index)
  }
  return index
}

/** Spares the first key of a search the making of the index. */
export const prepareSearch = (rows: readonly CatalogueRow[]): void =>
  void searchIndex(rows).text.indexOf('\0')

/** By a part of the name or of any number that a product goes by, in the order of the list. */
export function searchCatalogue(
  rows: readonly CatalogueRow[],
  search: string,
  most = rows.length,
): readonly CatalogueRow[] {
  const wanted = search.toLowerCase()
  if (!wanted.trim()) return rows
  const { text, ends } = searchIndex(rows)
  const found: CatalogueRow[] = []
  let row = 0
  for (
    let at = text.indexOf(wanted);
    at >= 0 && found.length < most;
    at = text.indexOf(wanted, ends[row++])
  ) {
    while (ends[row]! <= at) row++
    found.push(rows[row]!)
  }
  return found
}

/** The rows keep their order, so that typing sorts nothing. */
export function filterCatalogue(
  rows: readonly CatalogueRow[],
  filter: CatalogueFilter,
): readonly CatalogueRow[] {
  const { departments, category, search } = filter
  const found = searchCatalogue(rows, search)
  if (!departments && !category) return found
  const inside = found.filter(
    ({ product }) =>
      (!departments || departments.has(product.department_group_id ?? '')) &&
      (!category || product.category === category),
  )
  // The department is left over from the last article: "nothing found" would send the customer away.
  return inside.length > 0 || !search.trim() ? inside : found
}

const CATEGORY_COLOURS = [
  'hsl(217 91% 60%)',
  'hsl(142 76% 36%)',
  'hsl(38 92% 50%)',
  'hsl(0 84% 60%)',
  'hsl(280 68% 60%)',
  'hsl(190 80% 42%)',
  'hsl(330 80% 55%)',
  'hsl(160 60% 45%)',
  'hsl(25 95% 53%)',
  'hsl(250 60% 55%)',
]

export function categoriesOf(rows: readonly CatalogueRow[]): string[] {
  const names = new Set(rows.map(({ product }) => product.category))
  return [...names].filter((name) => name !== null && name !== '').sort() as string[]
}

export const colourCategories = (categories: readonly string[]): Record<string, string> =>
  Object.fromEntries(categories.map((name, at) => [name, CATEGORY_COLOURS[at % CATEGORY_COLOURS.length]!]))
