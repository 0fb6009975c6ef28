import { backendClient } from '@/core/backendClient'
import { readByIds } from '@/core/readPages'
import type { Row } from '@/core/writes'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askTerminalProxy } from '@/device/terminalProxy'

interface NamedProduct extends Pick<Row<'products'>, 'id' | 'name' | 'tracking_mode'> {
  /** Combos have it only where the store lists it. Terminals alone are told. */
  needs_listing?: boolean
}

export type ProductName = Pick<NamedProduct, 'id' | 'name' | 'needs_listing'>

/** Under this name the device keeps what combos hold: the branch need not sell it by itself. */
export const COMBO_PRODUCTS = 'combo_products'

/** Products of the company, whether the branch lists them or not. */
export async function readProductsByIds(ids: string[]): Promise<NamedProduct[]> {
  if (ids.length === 0) return []
  const terminal = getTerminalAuth()
  if (!terminal) {
    return readByIds(ids, (chunk, from, to) =>
      backendClient
        .from('products')
        .select('id, name, tracking_mode')
        .in('id', chunk)
        .order('id')
        .range(from, to),
    )
  }
  const fields = { table: 'products', ids }
  const { rows } = await askTerminalProxy('fetch_rows_by_ids', terminal, fields)
  return rows as unknown as NamedProduct[]
}

export const readProductNames = async (ids: string[]): Promise<ProductName[]> =>
  (await readProductsByIds(ids)).map(({ id, name, needs_listing }) => ({ id, name, needs_listing }))
