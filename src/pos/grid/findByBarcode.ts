import { isLineHanging } from '@/core/connectivity/patience'
import type { PartialPlace } from '@/core/place'
import { queryClient } from '@/core/routes/queryClient'
import { normalizeBarcode } from '@/shared/barcodes'
import { withTimeout } from '@/shared/withTimeout'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { isVoucherCode } from '../held/voucherCode'
import type { SellUnit } from '../lines/sellUnits'
import { keptBarcodes, type ProductBarcode, productBarcodes } from './productBarcodes'

export interface BarcodeMatch {
  row: CatalogueRow
  variant?: CatalogueRow['product']['variants'][number]
  /** The unit to which the code belongs, which may have a price of its own. */
  unit?: SellUnit
  /** Single items for which one scan stands. */
  packQuantity: number
  /** As it was scanned, without blanks. */
  code: string
}

type Match = Omit<BarcodeMatch, 'code'>

/** Scanning an unknown code again and again must not fetch all codes each time. */
const ASK_AGAIN_AFTER_MS = 60_000
/** The customer waits for the beep. */
const ANSWER_LIMIT_MS = 4_000

interface CatalogueCodes {
  byCode: Map<string, Match>
  byProduct: Map<string, CatalogueRow>
}

const indexed = new WeakMap<readonly CatalogueRow[], CatalogueCodes>()

/** Made once for a catalogue: a scan then costs the same among 10 products and among 10,000. */
function codesOf(catalogue: readonly CatalogueRow[]): CatalogueCodes {
  const present = indexed.get(catalogue)
  if (present) return present
  const codes: CatalogueCodes = { byCode: new Map(), byProduct: new Map() }
  const add = (text: string | null, match: Match) => {
    const code = normalizeBarcode(text)
    if (code && !codes.byCode.has(code)) codes.byCode.set(code, match)
  }
  for (const row of catalogue) {
    if (!codes.byProduct.has(row.product.id)) codes.byProduct.set(row.product.id, row)
    add(row.product.barcode, { row, packQuantity: 1 })
    for (const variant of row.product.variants) add(variant.barcode, { row, variant, packQuantity: 1 })
  }
  indexed.set(catalogue, codes)
  return codes
}

const NO_BARCODES: ProductBarcode[] = []
const byBarcode = new WeakMap<readonly ProductBarcode[], Map<string, ProductBarcode>>()

function packOf(barcodes: readonly ProductBarcode[], code: string): ProductBarcode | undefined {
  let packs = byBarcode.get(barcodes)
  if (!packs) {
    // The first of a code stands.
    packs = new Map(barcodes.toReversed().map((row) => [normalizeBarcode(row.barcode), row]))
    byBarcode.set(barcodes, packs)
  }
  return packs.get(code)
}

/** Looks a code up in what the device knows. */
export function matchBarcode(
  catalogue: readonly CatalogueRow[],
  barcodes: readonly ProductBarcode[],
  text: string,
): BarcodeMatch | null {
  const code = normalizeBarcode(text)
  const { byCode, byProduct } = codesOf(catalogue)
  const own = byCode.get(code)
  if (own) return { ...own, code }
  const pack = packOf(barcodes, code)
  const row = pack && byProduct.get(pack.product_id)
  return row ? { row, unit: pack.unit, packQuantity: Number(pack.pack_qty) || 1, code } : null
}

/**
 * What a scanned code stands for, or null when the branch sells nothing under it. Every scan of the till goes through
 * here. The backend is asked only for a code that the device doesn't know.
 */
export async function findByBarcode(
  catalogue: readonly CatalogueRow[],
  place: PartialPlace,
  text: string,
): Promise<BarcodeMatch | null> {
  if (!normalizeBarcode(text) || isVoucherCode(text)) return null
  const atOnce = matchBarcode(
    catalogue,
    queryClient.getQueryData(productBarcodes(place).queryKey) ?? [],
    text,
  )
  if (atOnce || !place.tenantId) return atOnce
  const kept = await queryClient.fetchQuery(keptBarcodes(place)).catch(() => NO_BARCODES)
  const match = matchBarcode(catalogue, kept, text)
  if (match || !navigator.onLine) return match
  const asking = queryClient.fetchQuery({
    ...productBarcodes(place),
    staleTime: ASK_AGAIN_AFTER_MS,
    retry: false,
  })
  // What comes later is known to the next scan.
  const limit = isLineHanging() ? 0 : ANSWER_LIMIT_MS
  const current = await withTimeout(asking, limit, 'looking up a barcode').catch(() => NO_BARCODES)
  return matchBarcode(catalogue, current, text)
}
