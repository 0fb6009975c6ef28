import { backendClient } from '@/core/backendClient'
import { contains } from '@/ui/dataTable/backendRows'

/** As many as a list under a field shows without scrolling. */
const CHOICES = 8

const COLUMNS =
  'id, name, sku, barcode, brand, unit, sold_unit, cost_excl, base_price, retail_incl, vat_type, tracking_mode' as const

const readChoices = () => backendClient.from('products').select(COLUMNS)

export type ProductChoice = NonNullable<Awaited<ReturnType<typeof readChoices>>['data']>[number]

/** What was typed is searched for as it stands, also where it holds a pattern's own signs. */
export const containing = (text: string) => `%${beginningWith(text)}`
const beginningWith = (text: string) => `${text.replace(/[\\%_]/g, '\\$&').replaceAll('*', '_')}%`

const named = (word: string) => [contains('name', word), contains('sku', word)].join()

/**
 * The products on sale that fit best: by all words in name or code, or by a whole barcode, which stands first because it was
 * scanned. Who types "cola" and Enter wants none of the chocolates, so names that begin so come next, and those of a brand last.
 */
export async function searchProducts(tenantId: string, text: string): Promise<ProductChoice[]> {
  const ofCompany = () => readChoices().eq('customer_id', tenantId).eq('is_active', true)
  const [byBarcode, byOtherBarcode, byBeginning, byText, byBrand] = await Promise.all([
    ofCompany().eq('barcode', text).limit(1).throwOnError(),
    backendClient
      .from('product_barcodes')
      .select(`products!inner(${COLUMNS})`)
      .eq('barcode', text)
      .eq('products.customer_id', tenantId)
      .eq('products.is_active', true)
      .limit(1)
      .throwOnError(),
    ofCompany().ilike('name', beginningWith(text)).order('name').order('id').limit(CHOICES).throwOnError(),
    text
      .split(/\s+/)
      .reduce((query, word) => query.or(named(word)), ofCompany())
      .order('name')
      .order('id')
      .limit(CHOICES)
      .throwOnError(),
    ofCompany().ilike('brand', containing(text)).order('name').order('id').limit(CHOICES).throwOnError(),
  ])
  const scanned = [...byBarcode.data, ...byOtherBarcode.data.map(({ products }) => products)]
  const found = [...scanned, ...byBeginning.data, ...byText.data, ...byBrand.data]
  return [...new Map(found.map((product) => [product.id, product])).values()].slice(0, CHOICES)
}

/** What stands under a field before anybody types. */
const FIRST_CHOICES = 50

export async function firstProducts(tenantId: string): Promise<ProductChoice[]> {
  const { data } = await readChoices()
    .eq('customer_id', tenantId)
    .eq('is_active', true)
    .order('name')
    .order('id')
    .limit(FIRST_CHOICES)
    .throwOnError()
  return data
}

/** What the assignment of a code offers: by all words, in name or SKU, whether the product is on sale or not. */
export async function searchCompanyProducts(tenantId: string, text: string, limit = 25) {
  const words = text.trim().split(/\s+/).filter(Boolean)
  if (words.length === 0) return []
  const { data } = await words
    .reduce(
      (query, word) => query.or(named(word)),
      backendClient.from('products').select('id, name, sku, category').eq('customer_id', tenantId),
    )
    .order('name')
    .order('id')
    .limit(limit)
    .throwOnError()
  return data
}

type Waiting = {
  id: string
  resolve: (product: ProductChoice | null) => void
  reject: (error: unknown) => void
}
let waiting: Waiting[] = []

/** A document asks for the names of all its lines at once: they go in one request. */
export function readProductChoice(id: string): Promise<ProductChoice | null> {
  return new Promise((resolve, reject) => {
    if (waiting.length === 0) setTimeout(readWaiting)
    waiting.push({ id, resolve, reject })
  })
}

/** An address has room for as many ids. */
const IDS_A_REQUEST = 100

async function readWaiting(): Promise<void> {
  const asked = waiting
  waiting = []
  for (let from = 0; from < asked.length; from += IDS_A_REQUEST) {
    const part = asked.slice(from, from + IDS_A_REQUEST)
    const { data, error } = await readChoices().in(
      'id',
      part.map(({ id }) => id),
    )
    for (const { id, resolve, reject } of part) {
      if (error) reject(error)
      else resolve(data.find((product) => product.id === id) ?? null)
    }
  }
}
