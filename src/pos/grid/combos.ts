import { useMemo } from 'react'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { Row } from '@/core/writes'
import { readExtras } from '@/device/storedExtras'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { useTillRows } from '../lines/useTillRows'

export interface Combo {
  id: string
  name: string
  /** With VAT. */
  price: number
}

const NO_COMBOS: Combo[] = []

/** The combo deals of a company, by name, as far as a search finds them. */
export function useCombos(
  tenantId: string | null | undefined,
  branchId: string | null | undefined,
  search: string,
): Combo[] {
  const { rows } = useTillRows<Combo>(['pos-combos', tenantId], {
    kept: async () => toCombos(await readExtras<Row<'combos'>>('combos', tenantId)),
    live: async () => (tenantId ? toCombos(await readCombos(tenantId, branchId ?? '')) : []),
  })
  const wanted = search.trim().toLowerCase()
  return useMemo(
    () => rows?.filter(({ name }) => name.toLowerCase().includes(wanted)) ?? NO_COMBOS,
    [rows, wanted],
  )
}

const readCombos = (tenantId: string, branchId: string) =>
  selectWithProxyFallback('combos', branchId, async () => ({
    data: await readAllPages((from, to) =>
      backendClient
        .from('combos')
        .select('*')
        .eq('tenant_id', tenantId)
        .eq('is_active', true)
        .order('id')
        .range(from, to),
    ),
    error: null,
  }))

const toCombos = (rows: Row<'combos'>[]): Combo[] =>
  rows
    .filter(({ is_active }) => is_active)
    .map(({ id, name, price }) => ({ id, name, price: Number(price ?? 0) }))
    .sort((one, other) => one.name.localeCompare(other.name))
