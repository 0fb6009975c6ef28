/*
 * Reads the demo's products from CSV files and seeds them with their categories, groups and places
 * in the two branches. Reading happens once, as the module loads, so a bad line stops the import.
 * Ids, stock codes and barcodes are all derived from the lines and their order, which lets other
 * seeds look a product up by name without asking the database. `seedCatalogue` then writes from
 * the general to the particular.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import Papa from 'papaparse'
import { roundCents } from '../../src/shared/money'
import { vatRateOf } from '../../src/shared/prices'
import type { Sql } from '../db/database'
import { DEMO_TENANT_ID, RESTAURANT, type SeededBranch, SHOP } from './company'
import { DEPARTMENTS, GROUPS, type ProductGroup, supplierIdOf } from './departments'
import { pictureOf } from './pictures'
import { idOf, insertRows, type Row } from './rows'

export interface SeededProduct {
  id: string
  sku: string
  name: string
  group: ProductGroup
  vatType: string
  unit: string
  /** With VAT. */
  price: number
  /**
   * Null for what is weighed and for groups that the shop does not sell.
   */
  barcode: string | null
  cost: number
}

/**
 * The order of the files counts, for barcodes are numbered through all of them and stock codes
 * through each group.
 */
const FILES = ['menu', 'fresh', 'groceries', 'household']
const WEIGHED = ['kg', 'litre']
export const isWeighed = ({ unit }: { unit: string }) => WEIGHED.includes(unit)

/** The check digit makes the weighted sum of all thirteen digits a multiple of ten. */
export function withCheckDigit(first12: string): string {
  // For 600990000001 the sum is 6 + 27 + 9 + 3 = 45, so the digit is 5. The outer remainder turns
  // a 10 into 0 when the sum is already a multiple of ten.
  const sum = [...first12].reduce((total, digit, index) => total + Number(digit) * (index % 2 ? 3 : 1), 0)
  return first12 + ((10 - (sum % 10)) % 10)
}

/** 600 is South Africa's range. */
const barcodeOf = (number: number) => withCheckDigit(`6009900${String(number).padStart(5, '0')}`)

/**
 * A line put in the middle shifts the stock codes, and with them the ids, of later products in its
 * group, and the barcodes of all later packed products. New lines disturb least at the end of the
 * last file.
 */
function readProducts(): SeededProduct[] {
  const countOfGroup = new Map<string, number>()
  return FILES.flatMap((file) => {
    const text = readFileSync(join(import.meta.dirname, 'data', `${file}.csv`), 'utf8')
    return Papa.parse<Record<string, string>>(text, { header: true, skipEmptyLines: true }).data
  }).map((line, index) => {
    const group = GROUPS.get(line.group!)
    if (!group) throw new Error(`No group "${line.group}" for ${line.name}`)
    // Counts within the group across all files, beginning at 1, so the seventh product of a group
    // ends in -007.
    const number = (countOfGroup.get(group.name) ?? 0) + 1
    countOfGroup.set(group.name, number)
    const sku = `${group.code}-${String(number).padStart(3, '0')}`
    const price = Number(line.price)
    const unit = line.unit || 'each'
    const vatType = line.vat || 'standard'
    const isPacked = group.soldAt.includes(SHOP) && !isWeighed({ unit })
    // Cost takes off VAT first and the margin second: 115 at a rate of 0.15 is 100 without VAT,
    // and a margin of 40 percent leaves a cost of 60.
    return {
      id: idOf('product', sku),
      sku,
      name: line.name!,
      group,
      vatType,
      unit,
      price,
      barcode: isPacked ? barcodeOf(index + 1) : null,
      cost: roundCents((price / (1 + vatRateOf(vatType))) * (1 - group.margin / 100)),
    }
  })
}

export const SEEDED_PRODUCTS = readProducts()

/**
 * Names must be unique, since a later product would silently replace an earlier one of the same
 * name.
 */
const byName = new Map(SEEDED_PRODUCTS.map((product) => [product.name, product]))

export function productNamed(name: string): SeededProduct {
  const product = byName.get(name)
  if (!product) throw new Error(`No product "${name}"`)
  return product
}

export const groupIdOf = (name: string) => idOf('group', name)
export const stationIdOf = (name: string) => idOf('station', name)

/** The price at a branch, with VAT. */
export function priceAt(branch: SeededBranch, { price, group }: SeededProduct): number {
  // Only the restaurant applies the factor, and it rounds to whole amounts: 45.50 with a factor of
  // 1.5 gives 68.25, so 68. A group without a factor keeps its price.
  return branch === RESTAURANT && group.servedFactor ? Math.round(price * group.servedFactor) : price
}

export function isSoldAt(branch: SeededBranch, { group }: SeededProduct): boolean {
  return group.soldAt.includes(branch)
}

/**
 * Keyed by the exact name of a group; products of other groups get no list.
 */
const REMOVABLE: Record<string, string[]> = {
  Burgers: ['Onion', 'Tomato', 'Lettuce', 'Gherkin', 'Sauce'],
  Salads: ['Onion', 'Olives', 'Dressing'],
  'Pizza and pasta': ['Garlic', 'Cheese', 'Chilli'],
}
/**
 * These lists match whole product names, so a product renamed in the CSV loses its tracking
 * without any error.
 */
const SERIAL_TRACKED = ['Inverter 1 kVA', 'Power bank 20 000 mAh', 'Solar lantern', 'Gas stove two-plate']
const BATCH_TRACKED = ['Chicken livers 250 g', 'Muesli 750 g', 'Milk powder 500 g', 'Corned meat 300 g']
const hasBatches = ({ name }: SeededProduct) => BATCH_TRACKED.includes(name)
export const hasSerials = ({ name }: SeededProduct) => SERIAL_TRACKED.includes(name)

/**
 * The product must be the very object from `SEEDED_PRODUCTS`, because its code for the scale is
 * 4000 plus its position there, found by identity. Weighed goods are sold by kg or litre but
 * counted in g or ml, hence 1000 base units to a pack; all others count as single pieces.
 */
function productRow(product: SeededProduct): Row {
  const { group, price, vatType, unit, cost } = product
  const weighed = isWeighed(product)
  return {
    id: product.id,
    customer_id: DEMO_TENANT_ID,
    sku: product.sku,
    name: product.name,
    image_url: pictureOf(product.name),
    category_id: idOf('category', group.department),
    department_group_id: groupIdOf(group.name),
    kitchen_station_id: group.station ? stationIdOf(group.station) : undefined,
    supplier_id: group.supplier ? supplierIdOf(group.supplier) : undefined,
    product_type: 'sellable',
    barcode: product.barcode ?? undefined,
    // What the scale and the cashier type in.
    plu_code: weighed ? String(4000 + SEEDED_PRODUCTS.indexOf(product)) : undefined,
    retail_incl: price,
    base_price: Number((price / (1 + vatRateOf(vatType))).toFixed(4)),
    vat_type: vatType,
    cost_excl: cost,
    sold_unit: unit,
    allow_decimal_qty: weighed,
    base_unit: { kg: 'g', litre: 'ml' }[unit] ?? 'each',
    pack_qty_base: weighed ? 1000 : 1,
    meal_type: group.mealType,
    prep_time_minutes: group.station ? 12 : undefined,
    removable_ingredients: REMOVABLE[group.name],
    tracking_mode: hasSerials(product) ? 'serial' : hasBatches(product) ? 'batch' : undefined,
    max_discount_percent: group.department === 'Groceries' ? 10 : undefined,
  }
}

export async function seedCatalogue(sql: Sql): Promise<void> {
  await insertRows(
    sql,
    'product_categories',
    DEPARTMENTS.map(({ name, colour }, index) => ({
      id: idOf('category', name),
      customer_id: DEMO_TENANT_ID,
      name,
      color: colour,
      display_order: index,
    })),
  )
  await insertRows(
    sql,
    'department_groups',
    DEPARTMENTS.flatMap((department, index) => {
      // Shared by the department and its groups, so a hidden department hides its groups as well.
      const look = {
        tenant_id: DEMO_TENANT_ID,
        button_color: department.colour,
        button_icon: department.icon,
        show_on_pos: !department.hidden,
      }
      // A department lives in two tables under two different ids, this one as the parent of its
      // groups and one made with 'category' for the products. Group ids come from the name alone,
      // so two departments cannot have groups of the same name.
      const parent = idOf('department', department.name)
      return [
        { ...look, id: parent, name: department.name, sort_order: index },
        ...department.groups.map(({ name }, place) => ({
          ...look,
          id: groupIdOf(name),
          parent_id: parent,
          name,
          sort_order: place,
        })),
      ]
    }),
  )
  await insertRows(sql, 'products', SEEDED_PRODUCTS.map(productRow))
  // Filtering comes before numbering, so the buttons of each branch run from 0 without gaps.
  await insertRows(
    sql,
    'branch_products',
    [RESTAURANT, SHOP].flatMap((branch) =>
      SEEDED_PRODUCTS.filter((product) => isSoldAt(branch, product)).map((product, index) => ({
        branch_id: branch.id,
        product_id: product.id,
        price: priceAt(branch, product),
        button_position: index,
        is_kiosk_visible: product.group.name !== 'Ingredients',
      })),
    ),
  )
}
