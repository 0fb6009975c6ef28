import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { readAllPages } from '@/core/readPages'
import type { Row } from '@/core/writes'
import { readExtras } from '@/device/storedExtras'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { readSellUnits, type SellUnit } from '../lines/sellUnits'

/** A further code of a product, or that of a unit in which it is sold. */
export interface ProductBarcode extends Pick<Row<'product_barcodes'>, 'barcode' | 'product_id' | 'pack_qty'> {
  unit?: SellUnit
}

const FRESH_MS = 10 * 60_000

const codesOf = (units: readonly SellUnit[]): ProductBarcode[] =>
  units.flatMap((unit) => {
    const { barcode, product_id, quantity_per_unit: pack_qty } = unit
    return barcode ? [{ barcode, product_id, pack_qty, unit }] : []
  })

/** The codes that products have beside their own: other makers', and those of whole packs. */
export const productBarcodes = ({ tenantId, branchId }: PartialPlace) =>
  queryOptions({
    queryKey: ['scan-to-sell-barcodes', tenantId],
    queryFn: async () => {
      const [further, units] = await Promise.all([readBarcodes(tenantId!, branchId ?? ''), readSellUnits()])
      return [...further, ...codesOf(units)]
    },
    enabled: Boolean(tenantId),
    staleTime: FRESH_MS,
    refetchOnWindowFocus: false,
    // Thousands of rows, compared for nothing.
    structuralSharing: false,
  })

/** Those of the last download, which are there before any answer and without a line. */
export const keptBarcodes = ({ tenantId }: PartialPlace) =>
  queryOptions({
    queryKey: ['kept-barcodes', tenantId],
    queryFn: async () => {
      const further = await readExtras<ProductBarcode>('product_barcodes', tenantId)
      return [...further, ...codesOf(await readExtras<SellUnit>('product_units', tenantId))]
    },
    enabled: Boolean(tenantId),
    staleTime: Number.POSITIVE_INFINITY,
    structuralSharing: false,
    // The customer waits, and a store that can't be read won't be readable a second later.
    retry: false,
  })

const readBarcodes = (tenantId: string, branchId: string): Promise<Row<'product_barcodes'>[]> =>
  selectWithProxyFallback('product_barcodes', branchId, async () => ({
    data: await readAsUser(tenantId),
    error: null,
  }))

const readAsUser = (tenantId: string): Promise<Row<'product_barcodes'>[]> =>
  readAllPages((from, to) =>
    backendClient
      .from('product_barcodes')
      .select('*, products!inner()')
      .eq('products.customer_id', tenantId)
      .order('created_at')
      .order('id')
      .range(from, to),
  )
