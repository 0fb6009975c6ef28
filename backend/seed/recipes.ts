/*
 * Adds to the catalogue's products what they are made of and how they are sold: recipes, packs
 * with barcodes, a tray that can be broken open, and variants. The tables at the top name products
 * in words, and productNamed turns each name into a product, so the spelling has to match the
 * catalogue. Recipe rows come before the update that switches recipes on, since that update looks
 * for products that have them.
 */
import type { Sql } from '../db/database'
import { productNamed, withCheckDigit } from './catalogue'
import { DEMO_TENANT_ID } from './company'
import { insertRows } from './rows'

const tenant_id = DEMO_TENANT_ID

type Part = [ingredient: string, quantity: number, unit: string]
/**
 * Other burgers spread this list and add to it, so a change here reaches all three.
 */
const BURGER: Part[] = [
  ['Beef patty 160 g', 1, 'each'],
  ['Burger bun', 1, 'each'],
  ['Frying potatoes', 200, 'g'],
  ['Frying oil', 20, 'ml'],
]
const PIZZA: Part[] = [
  ['Pizza dough ball', 1, 'each'],
  ['Mozzarella', 120, 'g'],
  ['Tomato and basil sauce', 80, 'g'],
]
const SHOT: Part = ['Coffee beans', 18, 'g']

/**
 * Pizzas share one list as it is, and each coffee starts from the same shot, so their quantities
 * can't drift apart.
 */
const RECIPES: Record<string, Part[]> = {
  'Classic beef burger': BURGER,
  'Cheese burger': [...BURGER, ['Cheddar slice', 2, 'each']],
  'Bacon and avocado burger': [...BURGER, ['Streaky bacon', 40, 'g'], ['Avocado', 0.5, 'each']],
  'Margherita pizza': PIZZA,
  'Boerewors pizza': PIZZA,
  'Vegetarian pizza': PIZZA,
  'Hand-cut chips': [
    ['Frying potatoes', 300, 'g'],
    ['Frying oil', 30, 'ml'],
  ],
  'Sirloin 250 g': [['Beef sirloin whole', 250, 'g']],
  Espresso: [SHOT],
  Americano: [SHOT],
  'Flat white': [SHOT, ['Full cream milk bulk', 160, 'ml']],
  Cappuccino: [SHOT, ['Full cream milk bulk', 150, 'ml']],
  Latte: [SHOT, ['Full cream milk bulk', 220, 'ml']],
}

/** Packs that are scanned or picked as one: how many singles, and their price together. */
const PACKS: [product: string, name: string, quantity: number, price: number][] = [
  ['Cola 330 ml', '6-pack', 6, 74.99],
  ['Lemonade 330 ml', '6-pack', 6, 74.99],
  ['Still water 500 ml', 'Case of 24', 24, 189.99],
  ['Potato crisps salted 120 g', 'Box of 12', 12, 239.99],
  ['Long life milk 1 l', 'Case of 6', 6, 117.99],
]

const VARIANTS: [product: string, names: string[], price: number][] = [
  ['Tillora braai apron', ['Small', 'Medium', 'Large'], 0],
  ['Ice cream scoop', ['Vanilla', 'Chocolate', 'Caramel'], 0],
  ['Fruit chews', ['Grape', 'Strawberry', 'Lemon'], 0],
  ['Cheesecake', ['Baked', 'Lemon fridge'], 0],
]

export async function seedRecipesAndPacks(sql: Sql): Promise<void> {
  // Only ingredients weighed in grams carry a waste factor, of 3; pieces and millilitres have 0.
  // The order starts at 1, so the cheese burger has its four shared parts at 1 to 4 and the
  // cheddar at 5.
  await insertRows(
    sql,
    'recipe_items',
    Object.entries(RECIPES).flatMap(([dish, parts]) =>
      parts.map(([ingredient, quantity, unit], index) => ({
        product_id: productNamed(dish).id,
        component_id: productNamed(ingredient).id,
        quantity,
        unit,
        waste_factor: unit === 'g' ? 3 : 0,
        display_order: index + 1,
      })),
    ),
  )
  await sql.exec('update products set bom_enabled = true where id in (select product_id from recipe_items)')

  // Two rows for each pack: the single as base unit and the pack itself. A product listed twice in
  // PACKS would get two base units.
  await insertRows(
    sql,
    'product_units',
    PACKS.flatMap(([name, unit_name, quantity_per_unit, sell_price]) => [
      { tenant_id, product_id: productNamed(name).id, unit_name: 'Single', is_base_unit: true },
      {
        tenant_id,
        product_id: productNamed(name).id,
        unit_name,
        quantity_per_unit,
        sell_price,
        is_purchase_unit: true,
        sort_order: 1,
      },
    ]),
  )
  // The position in PACKS makes the number: the first pack gives the twelve digits 601990000001,
  // to which the check digit is added. A pack put in the middle changes the barcodes after it, so
  // add new ones at the end.
  await insertRows(
    sql,
    'product_barcodes',
    PACKS.map(([name, label, pack_qty], index) => ({
      product_id: productNamed(name).id,
      barcode: withCheckDigit(`60199000${String(index + 1).padStart(4, '0')}`),
      label,
      pack_qty,
    })),
  )
  // When the six-packs are sold out, someone breaks open a tray.
  await insertRows(sql, 'product_bundles', [
    {
      tenant_id,
      parent_product_id: productNamed('Eggs large 30 tray').id,
      child_product_id: productNamed('Eggs large 6').id,
      child_quantity: 5,
      auto_deduct_child: false,
      auto_break_down: true,
    },
  ])
  // Each variant's stock code is the product's own with its position from 1, so reordering the
  // names moves the codes to other variants.
  await insertRows(
    sql,
    'product_variants',
    VARIANTS.flatMap(([name, variants, price_adjustment]) =>
      variants.map((variant_name, index) => ({
        product_id: productNamed(name).id,
        variant_name,
        sku: `${productNamed(name).sku}-${index + 1}`,
        price_adjustment,
      })),
    ),
  )
}
