import { codeOf, type World } from './company'
import { rand } from './money'

export interface Product {
  id: string
  name: string
  /** With VAT. */
  retail_incl: number
  vat_type: 'standard' | 'zero'
}

/** What the robot's shop sells: name, price with VAT, cost without, and whether VAT is charged. */
const MENU = [
  ['Burger', 115, 40, 'standard'],
  ['Bun', 100, 60, 'zero'],
  ['Fries', 34.5, 8, 'standard'],
  ['Cola', 23, 9, 'standard'],
  ['Sauce', 11.5, 3, 'standard'],
  ['Patty', 46, 20, 'standard'],
  ['Wrap', 92, 30, 'standard'],
  ['Juice', 28.75, 10, 'standard'],
] as const

export type Dish = (typeof MENU)[number][0]
export type Goods = Record<Dish, Product>

export const OPENING_STOCK = 100

/** Fills the shelves as the office does. */
export async function stockUp(world: World): Promise<Goods> {
  const { findings, owner, branchId, tenantId, run, atTill } = world
  const [category] = await owner.insert<{ id: string }>('product_categories', {
    customer_id: tenantId,
    name: 'Robot menu',
  })
  findings.add('entity_lifecycle', 'The owner makes a category', 'made', category ? 'made' : 'refused')
  const products = await owner.insert<Product>(
    'products',
    MENU.map(([name, retail_incl, cost_excl, vat_type], at) => ({
      customer_id: tenantId,
      category_id: category?.id,
      name,
      sku: `ROBOT-${run}-${name.toUpperCase()}`,
      barcode: `${run}${at}`,
      retail_incl,
      cost_excl,
      vat_type,
    })),
  )
  const goods = Object.fromEntries(products.map((product) => [product.name, product])) as Goods
  findings.add('workflow_products', 'The owner adds eight products', MENU.length, products.length)
  await owner.insert(
    'branch_stock',
    products.map(({ id }) => ({
      branch_id: branchId,
      product_id: id,
      quantity: OPENING_STOCK,
      min_quantity: 10,
      max_quantity: 200,
    })),
  )
  findings.add(
    'workflow_stock',
    'Each product has 100 on the shelf',
    '800 in 8 products',
    await onShelf(world),
  )

  await owner.rpc('distribute_products', {
    _product_ids: products.map(({ id }) => id),
    _branch_ids: [branchId],
    _is_available: true,
  })
  const catalogue = await atTill('fetch_pos_catalog', {})
  const burger = catalogue.products.find(({ name }) => name === 'Burger')
  findings.add(
    'workflow_products',
    'The till has all products with their prices',
    '8 products, Burger R115.00',
    `${catalogue.branchProducts.length} products, Burger ${rand(Number(burger?.retail_incl))}`,
    { severity: 'critical' },
  )
  const copy = { customer_id: tenantId, name: 'Copy', sku: `ROBOT-${run}-COPY`, barcode: `${run}0` }
  findings.add(
    'workflow_barcode_deep',
    'A second product with the same barcode is refused',
    '23505',
    await codeOf(() => owner.insert('products', copy)),
  )
  return goods
}

async function onShelf({ owner, branchId }: World): Promise<string> {
  const rows = await owner.read<{ quantity: number }>(`branch_stock?select=quantity&branch_id=eq.${branchId}`)
  return `${rows.reduce((sum, { quantity }) => sum + quantity, 0)} in ${rows.length} products`
}
