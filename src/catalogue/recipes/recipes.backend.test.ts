import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import {
  type Backend,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { exchangePlaces } from '../menus/order'
import { packCost, recipeCost } from './recipeCosts'
import {
  addComponent,
  cloneRecipe,
  recipeBook,
  recipeLinesQuery,
  recipeProductsQuery,
  saveYield,
} from './recipes'
import { saveVersion, versionsQuery } from './recipeVersions'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let shop: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
  shop = await newTenant(backend)
  core.backendClient = await clientFor(backend, shop.people.customer_admin)
})
afterAll(() => backend.close())

async function product(fields: { name: string; sold_unit?: string; cost_excl?: number }, tenant = shop) {
  const { name, sold_unit = 'each', cost_excl = 0 } = fields
  const { rows } = await backend.context.db.query<{ id: string }>(
    `insert into products (customer_id, name, sku, sold_unit, cost_excl, retail_incl)
     values ($1, $2, gen_random_uuid(), $3, $4, 115) returning id`,
    [tenant.id, name, sold_unit, cost_excl],
  )
  return rows[0]!.id
}

async function readBook(tenantId = shop.id) {
  return recipeBook(await recipeProductsQuery(tenantId).queryFn(), await recipeLinesQuery(tenantId).queryFn())
}

const line = (component_id: string, more: object = {}) => ({
  ...{ component_id, is_sub_recipe: false, quantity: 1, unit: 'each', waste_factor: null, notes: '' },
  ...{ base_unit: 'each', pack_qty_base: 1, ...more },
})

async function add(productId: string, values: ReturnType<typeof line>, id: string = crypto.randomUUID()) {
  return addComponent(productId, await readBook())({ id, isNew: true, values })
}

it('costs a line by what its ingredient holds, which is saved with it', async () => {
  const [salad, lettuce] = [
    await product({ name: 'Salad' }),
    await product({ name: 'Lettuce', cost_excl: 12 }),
  ]
  const id = crypto.randomUUID()
  const values = line(lettuce, {
    quantity: 50,
    unit: 'g',
    waste_factor: 10,
    base_unit: 'g',
    pack_qty_base: 500,
  })
  await add(salad, values, id)
  // The answer was lost: the line stands once.
  await add(salad, values, id)
  const { products, recipes } = await readBook()
  expect(products.get(lettuce)).toMatchObject({ base_unit: 'g', pack_qty_base: 500 })
  expect(recipes.get(salad)).toMatchObject([{ id, quantity: 50, notes: null, display_order: 1 }])
  expect(recipeCost(salad, recipes)).toBeCloseTo(1.32, 8)

  // Somebody who still sees the lettuce as it was doesn't overwrite its yield.
  const seen = { ...products.get(lettuce)!, pack_qty_base: 1 }
  await expect(saveYield(seen, { base_unit: 'g', pack_qty_base: 400 })).rejects.toThrow('Somebody else')
})

it('orders and clones lines, and never into a recipe within itself', async () => {
  const [soup, broth, bone] = await Promise.all(
    ['Soup', 'Broth', 'Bone'].map((name) => product({ name, sold_unit: name === 'Broth' ? 'kg' : 'each' })),
  )
  await add(soup!, line(bone!))
  await add(soup!, line(broth!, { is_sub_recipe: true, quantity: 0.5 }))
  const before = (await readBook()).recipes.get(soup!)!
  expect(before).toMatchObject([{ display_order: 1 }, { display_order: 2, unit: 'kg' }])
  await exchangePlaces({ _table: 'recipe_items', _one: before[0]!.id, _other: before[1]!.id })
  const after = (await readBook()).recipes.get(soup!)!
  expect(after.map(({ id }) => id)).toEqual([before[1]!.id, before[0]!.id])

  const stew = await product({ name: 'Stew' })
  await add(stew, line(bone!))
  await cloneRecipe(after, stew)
  expect((await readBook()).recipes.get(stew)).toHaveLength(3)
  await expect(cloneRecipe(after, broth!)).rejects.toThrow('is part of this recipe already')
  expect((await readBook()).recipes.has(broth!)).toBe(false)
})

it('numbers the versions that two people save at once, and knows a repeat again', async () => {
  const [pie, dough] = [await product({ name: 'Pie' }), await product({ name: 'Dough', cost_excl: 31.5 })]
  await add(pie, line(dough))
  const { recipes } = await readBook()
  const version = (id: string = crypto.randomUUID()) =>
    saveVersion({
      ...{ id, tenantId: shop.id, productId: pie, lines: recipes.get(pie)!, recipes },
      figures: { cost: 31.5, grossProfit: 64.6067 },
    })
  const id = crypto.randomUUID()
  expect((await Promise.all([version(id), version()])).sort()).toEqual([1, 2])
  expect(await version()).toBe(3)
  const number = await version(id)
  const versions = await versionsQuery(pie).queryFn()
  expect(versions.map((each) => each.version_number)).toEqual([3, 2, 1])
  expect(versions.find((each) => each.id === id)).toMatchObject({
    change_summary: `Version ${number} saved — 1 components, total cost R31.50`,
    notes: 'GP: 64.6%',
    snapshot: [{ component_name: 'Dough', quantity: 1, unit: 'each', cost: 31.5 }],
  })
})

it('gives the operator the recipes of one company, and a branch no right to change them', async () => {
  const other = await newTenant(backend)
  const [dish, part] = [await product({ name: 'Dish' }, other), await product({ name: 'Part' }, other)]
  await backend.context.db.query(
    'insert into recipe_items (product_id, component_id, quantity) values ($1, $2, 1)',
    [dish, part],
  )
  const owner = core.backendClient
  core.backendClient = await clientFor(backend, await newPerson(backend, 'super_admin'))
  const { products, recipes } = await readBook(other.id)
  expect([products.size, [...recipes.keys()]]).toEqual([2, [dish]])
  core.backendClient = await clientFor(backend, other.people.branch_manager)
  await expect(cloneRecipe((await readBook(other.id)).recipes.get(dish)!, part)).rejects.toThrow()
  core.backendClient = owner
})

it('takes the selling price for the cost only where none is recorded', () => {
  const costs = [12, 0, null].map((cost_excl) => packCost({ base_price: 20, cost_excl }))
  expect(costs).toEqual([12, 20, 20])
})
