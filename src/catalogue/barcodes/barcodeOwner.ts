import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { deleteRow, type Row } from '@/core/writes'
import { normalizeBarcode } from '@/shared/barcodes'

export interface BarcodeOwner {
  /** Its row in `product_barcodes`. Null where the code is the product's own, or that of a variant or a unit. */
  barcodeId: string | null
  productId: string
  productName: string
  sku: string | null
}

export class DuplicateBarcodeError extends Error {
  override readonly name = 'DuplicateBarcodeError'

  constructor(readonly owner: Pick<BarcodeOwner, 'productName' | 'sku'>) {
    super(`Barcode already assigned to "${owner.productName}"${owner.sku ? ` (${owner.sku})` : ''}.`)
  }
}

/** The product of the company to which a code leads, wherever the code is written down. */
export async function findBarcodeOwner(tenantId: string, text: string): Promise<BarcodeOwner | null> {
  const barcode = normalizeBarcode(text)
  if (!barcode) return null
  const { data: codes } = await backendClient
    .from('product_codes')
    .select('barcode_id, product_id')
    .eq('customer_id', tenantId)
    .eq('barcode', barcode)
    // A row of its own can be removed, so it says the most.
    .order('barcode_id', { nullsFirst: false })
    .limit(1)
    .throwOnError()
  const [code] = codes
  if (!code?.product_id) return null
  const { data: product } = await backendClient
    .from('products')
    .select('name, sku')
    .eq('id', code.product_id)
    .maybeSingle()
    .throwOnError()
  return {
    barcodeId: code.barcode_id,
    productId: code.product_id,
    productName: product?.name ?? 'Unknown product',
    sku: product?.sku ?? null,
  }
}

const COLUMNS = 'id, product_id, barcode, barcode_type, pack_qty, label, is_primary' as const

export type ProductBarcode = Pick<
  Row<'product_barcodes'>,
  'id' | 'product_id' | 'barcode' | 'barcode_type' | 'pack_qty' | 'label' | 'is_primary'
>

/** The codes that a product has beside its own, the primary one first. */
export async function listProductBarcodes(productId: string): Promise<ProductBarcode[]> {
  const { data } = await backendClient
    .from('product_barcodes')
    .select(COLUMNS)
    .eq('product_id', productId)
    .order('is_primary', { ascending: false })
    .order('created_at')
    .throwOnError()
  return data
}

export const deleteProductBarcode = (id: string): Promise<void> => deleteRow('product_barcodes', id)

export interface NewBarcode {
  tenantId: string
  productId: string
  barcode: string
  barcodeType?: string
  /** Items for which one scan stands. */
  packQty?: number
  label?: string | null
  isPrimary?: boolean
}

const IS_TAKEN = '23505'

/**
 * Gives a product a further code. One that it has already stays as it is; that of another product is refused, also where
 * two people give one code away at the same moment.
 */
export async function addProductBarcode({
  tenantId,
  productId,
  ...code
}: NewBarcode): Promise<ProductBarcode> {
  const barcode = normalizeBarcode(code.barcode)
  if (!barcode) throw new Error('Barcode is empty')
  const owner = await findBarcodeOwner(tenantId, barcode)
  if (owner && owner.productId !== productId) throw new DuplicateBarcodeError(owner)
  const known = owner && (await listProductBarcodes(productId)).find((row) => row.barcode === barcode)
  if (known) return known
  // Tills would go on selling what has it, or sell a six-pack as one tin.
  if (owner) throw new Error('This product, or one of its units and variants, has this barcode already.')
  const { data, error } = await backendClient
    .from('product_barcodes')
    .insert({
      product_id: productId,
      barcode,
      barcode_type: code.barcodeType ?? 'EAN13',
      pack_qty: code.packQty ?? 1,
      label: code.label ?? null,
      is_primary: code.isPrimary ?? false,
    })
    .select(COLUMNS)
    .single()
  if (!error) return data
  const winner = error.code === IS_TAKEN ? await findBarcodeOwner(tenantId, barcode) : null
  throw winner ? new DuplicateBarcodeError(winner) : error
}

export interface BarcodeCoverage {
  /** Products on sale. */
  total: number
  covered: number
  uncovered: number
  /** In per cent. */
  pct: number
}

/** How many products a code leads to, in the whole company or at one branch. */
export async function getBarcodeCoverage(
  tenantId: string,
  branchId?: string | null,
): Promise<BarcodeCoverage> {
  const { data } = await backendClient
    .rpc('get_barcode_coverage', { _customer_id: tenantId, ...(branchId && { _branch_id: branchId }) })
    .throwOnError()
  const [row] = data
  return {
    total: Number(row?.total_products ?? 0),
    covered: Number(row?.covered_products ?? 0),
    uncovered: Number(row?.uncovered_products ?? 0),
    pct: Number(row?.coverage_pct ?? 0),
  }
}

/** The products on sale that no code leads to. */
export const fetchProductsWithoutBarcode = (tenantId: string, branchId?: string | null) =>
  readAllPages((from, to) =>
    backendClient
      .rpc('get_products_without_barcode', {
        _customer_id: tenantId,
        ...(branchId && { _branch_id: branchId }),
      })
      .order('name')
      .order('product_id')
      .range(from, to),
  )
