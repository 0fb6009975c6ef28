import { backendClient } from '@/core/backendClient'
import { readByIds } from '@/core/readPages'
import type { Row } from '@/core/writes'
import { getTerminalAuth } from '../terminalAuth'
import { askTerminalProxy } from '../terminalProxy'

interface NamedProduct extends Pick<Row<'products'>, 'id' | 'name' | 'tracking_mode'> {
  /** Whether any store sells it by itself. Only terminals are told. */
  is_listed?: boolean
}

export type ProductName = Pick<NamedProduct, 'id' | 'name' | 'is_listed'>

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
  (await readProductsByIds(ids)).map(({ id, name, is_listed }) => ({ id, name, is_listed }))
