/*
 * Runs the import against a test backend, from the bytes of an old .xls file to the rows in the
 * database. A costing is parsed once and imported as different people by swapping the client that
 * the mocked module hands out. The tests check what is created, what selling takes from stock,
 * that a second import updates instead of doubling, and who may import. Each test has a new tenant
 * in a shared database, so queries are narrowed to that tenant.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { burgerBar, excelFile } from './fixtures'
import { DEFAULT_IMPORT_LOCATIONS, importRecipes } from './recipeImport'
import { readRecipes } from './recipeWorkbooks'
import { readWorkbook } from './workbook'

/**
 * `vi.mock` is moved above the imports, so what its factory uses has to be hoisted too. The getter
 * reads `client` at each access, which lets a test change the person after the module is loaded.
 */
const office = vi.hoisted(() => ({ client: null as unknown as Client }))
vi.mock('@/core/backendClient', () => ({
  get backendClient() {
    return office.client
  },
}))

let backend: Backend
let tenant: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await newTenant(backend)
})

/**
 * Serves writes as well as reads. The row type is the caller's word, and nothing checks it.
 */
const rows = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/** By name, such as the price of each product. */
const valuesOf = async (text: string, ...params: unknown[]) =>
  Object.fromEntries(
    (await rows<{ name: string; value: unknown }>(text, ...params)).map(({ name, value }) => [name, value]),
  )

/**
 * Shared by all tests, which therefore spread it into copies and never change it.
 */
const costing = readRecipes([readWorkbook(excelFile(burgerBar, 'biff8'))])

/**
 * The client has to be set before the import starts. `changes` come last and win over the
 * defaults.
 */
async function importAs(person: Person, changes: Partial<Parameters<typeof importRecipes>[0]> = {}) {
  office.client = await clientFor(backend, person)
  return importRecipes({
    data: costing,
    tenantId: tenant.id,
    branchId: tenant.branchId,
    locations: DEFAULT_IMPORT_LOCATIONS,
    updatesCosts: true,
    setsDeliveryPrices: true,
    fileName: 'costing.xls',
    ...changes,
  })
}

/**
 * Leaves out products with nothing on hand, so an expected object also proves that nothing else
 * has moved.
 */
const onHand = () =>
  valuesOf(
    `select name, quantity::float as value from branch_stock join products on products.id = product_id
     where branch_id = $1 and quantity <> 0`,
    tenant.branchId,
  )

/**
 * Follows a sale through its states: pending, then its line, and completed last, so that
 * completion finds the line. A name that no product has inserts no line and raises no error.
 */
async function sell(name: string, quantity: number) {
  const [sale] = await rows<{ id: string }>(
    `insert into sales (branch_id, order_status) values ($1, 'pending') returning id`,
    tenant.branchId,
  )
  await rows(
    `insert into sale_items (sale_id, product_id, quantity)
     select $1, id, $2 from products where customer_id = $3 and name = $4`,
    sale!.id,
    quantity,
    tenant.id,
    name,
  )
  await rows(`update sales set order_status = 'completed' where id = $1`, sale!.id)
}

it('makes a menu of an old workbook whose sales take from the shelf what the recipes say', async () => {
  const { errors, ...counts } = await importAs(tenant.people.customer_admin)
  // The third menu item is the stray note that stands in the menu without a price. The five lines
  // are three of the meal and two of the burger alone.
  expect(counts).toMatchObject({
    ingredients_created: 3,
    menu_items_created: 3,
    combos_created: 1,
    recipe_lines: 5,
  })
  // Bun is bought by the pack but used by each, and nothing in the workbook says how many a pack
  // holds; the update below sets six.
  expect(errors.map(({ context }) => context)).toEqual(['ask Thabo about the wings', 'Bun'])
  const listed = 'select p.name, l.price as value from branch_products l join products p on p.id = product_id'
  expect(await valuesOf(`${listed} where branch_id = $1`, tenant.branchId)).toEqual({
    'Braai Burger': 72.5,
    'Cola 330ml': 18,
  })
  expect(await valuesOf('select name, price as value from combos where tenant_id = $1', tenant.id)).toEqual({
    'Braai Burger Meal': 95,
  })

  // Its own button is the combo's, so nobody is told to list it.
  expect(await rows('select * from unlisted_products($1)', tenant.id)).toEqual([])

  await rows(`update products set pack_qty_base = 6 where customer_id = $1 and name = 'Bun'`, tenant.id)
  await sell('Braai Burger', 2)
  // Two burgers take 2 × 150 g = 0.3 kg of beef and 2 / 6 = 0.333333 of a pack of buns.
  expect(await onHand()).toEqual({ Beef: -0.3, Bun: -0.333333 })
  // The cola of a meal and that of the fridge are one.
  await sell('Braai Burger Meal', 1)
  await sell('Cola 330ml', 1)
  // The meal adds 0.15 kg of beef and one bun, so 3 / 6 = 0.5 of a pack is gone; one cola comes
  // from the meal and one is sold alone.
  expect(await onHand()).toEqual({ Beef: -0.45, Bun: -0.5, 'Cola 330ml': -2 })
})

it('finds again what it has made, and changes what has changed in the workbook', async () => {
  const owner = tenant.people.customer_admin
  // What deliveries have brought before anybody wrote a recipe.
  await rows(
    `insert into products (customer_id, sku, name, sold_unit, base_unit, pack_qty_base, cost_excl)
     values ($1, 'B1', 'BEEF ', 'kg', 'g', 1000, 99)`,
    tenant.id,
  )
  // Without a branch first, so the second import, which has one, meets products that exist
  // already.
  await importAs(owner, { branchId: null })
  const count = async () =>
    rows('select count(*)::integer as products from products where customer_id = $1', tenant.id)
  const before = await count()
  const cost = () => rows(`select cost_excl from products where customer_id = $1 and sku = 'B1'`, tenant.id)
  // The product was found despite its capitals and the blank after its name, and its cost went
  // from 99 to the 120 of the workbook.
  expect(await cost()).toEqual([{ cost_excl: 120 }])

  const [burger, ...others] = costing.menu_items
  const data = {
    ...costing,
    ingredients: [{ name: 'Beef', uom: 'g', cost: 0.13 }],
    menu_items: [
      { ...burger!, only_price: 79, delivery_only_price: 90, delivery_meal_price: 115 },
      ...others,
    ],
    has_delivery_pricing: true,
  }
  expect(await importAs(owner, { data })).toMatchObject({
    ingredients_created: 0,
    ingredients_updated: 1,
    menu_items_created: 0,
    combos_created: 0,
    locations_created: 0,
    delivery_prices_set: 2,
  })
  expect(await count()).toEqual(before)
  // 0.13 for a gram is 130 for the kilogram in which the product is sold, by its `pack_qty_base`
  // of 1000.
  expect(await cost()).toEqual([{ cost_excl: 130 }])
  const listing = `select l.price from branch_products l join products p on p.id = product_id where p.name = 'Braai Burger' and customer_id = $1`
  expect(await rows(listing, tenant.id)).toEqual([{ price: 79 }])
})

it('imports for head office alone, for what it writes holds at all branches', async () => {
  const { people } = tenant
  for (const person of [people.cashier, people.branch_manager]) {
    await expect(importAs(person)).rejects.toThrow('no right to import recipes for this company')
  }
  const neighbour = await newTenant(backend)
  // The right person for the company is still turned away when the branch belongs to another
  // tenant.
  await expect(importAs(people.customer_admin, { branchId: neighbour.branchId })).rejects.toThrow(
    'no right to import products for this branch',
  )
  await rows(
    `insert into branches (customer_id, name, code) values ($1, 'Airport', 'AIR') returning id`,
    tenant.id,
  )
  await rows(`update customers set menu_control_level = 'franchisor' where id = $1`, tenant.id)
  const brandManager = await newPerson(backend, 'brand_manager', { tenantId: tenant.id })
  const data = { ...costing, has_delivery_pricing: true }
  const { branches_seeded, errors } = await importAs(brandManager, { data, branchId: null })
  // The tenant's first branch and the Airport one.
  expect(branches_seeded).toBe(2)
  // A brand manager's import goes through, and the delivery prices are reported among the errors
  // instead of failing the whole.
  expect(errors).toContainEqual(expect.objectContaining({ context: 'Delivery prices' }))
})
