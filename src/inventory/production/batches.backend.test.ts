import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import {
  createProductionBatch,
  productionBatchesOf,
  readBatchRecipe,
  setProductionBatchStatus,
} from './batches'
import {
  createPrepSheet,
  EMPTY_PREP_LINE,
  readPrepSheet,
  savePrepLines,
  varianceCost,
  varianceOf,
} from './prepSheets'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

const query = async <Row>(text: string, ...values: unknown[]) =>
  (await backend.context.db.query<Row & object>(text, values)).rows as Row[]

async function newKitchen() {
  const tenant = await newTenant(backend)
  core.backendClient = await clientFor(backend, tenant.people.branch_manager)
  const place = { tenantId: tenant.id, branchId: tenant.branchId }
  const product = async (name: string, sold_unit: string, cost: number | null) => {
    const [made] = await query<{ id: string }>(
      'insert into products (customer_id, name, sku, sold_unit, cost_excl) values ($1, $2, $2, $3, $4) returning id',
      tenant.id,
      name,
      sold_unit,
      cost,
    )
    return made!.id
  }
  const shelf = async () =>
    Object.fromEntries(
      (
        await query<{ name: string; quantity: number }>(
          'select name, quantity::float from branch_stock join products on products.id = product_id where branch_id = $1',
          place.branchId,
        )
      ).map(({ name, quantity }) => [name, quantity]),
    )
  return { tenant, place, product, shelf }
}

it('takes tomatoes for a batch of sauce and brings the sauce, unless it is rejected', async () => {
  const { tenant, place, product, shelf } = await newKitchen()
  const [tomatoes, basil, pesto, sauce] = [
    await product('Tomatoes', 'kg', 80),
    await product('Basil', 'kg', 100),
    await product('Pesto', 'kg', null),
    await product('Sauce', 'kg', null),
  ]
  await query(
    `insert into recipe_items (product_id, component_id, quantity, unit, waste_factor, is_sub_recipe, display_order) values
       ($1, $2, 250, 'g', 10, false, 1), ($1, $3, 0.1, 'kg', 0, true, 2), ($3, $4, 500, 'g', 0, false, 1)`,
    sauce,
    tomatoes,
    pesto,
    basil,
  )
  for (const id of [tomatoes, basil]) {
    await query(
      'insert into branch_stock (branch_id, product_id, quantity) values ($1, $2, 10)',
      place.branchId,
      id,
    )
  }

  const recipe = await readBatchRecipe(sauce)
  // 250 g at R80 a kg with a tenth wasted, and 100 g of pesto of which half is basil.
  expect(recipe).toMatchObject({ unit: 'kg', cost: 27, ingredients: [{ expected: 250 }, { expected: 0.1 }] })
  expect(recipe.ingredients[0]!.unit_cost).toBeCloseTo(0.088)

  const values = {
    product_id: sauce,
    quantity_produced: 20,
    unit: recipe.unit,
    cost_per_unit: recipe.cost,
    expected_yield: null,
    actual_yield: 18,
    expiry_date: '',
    notes: '',
    ingredients: recipe.ingredients,
  }
  const change = { id: crypto.randomUUID(), isNew: true, values, changes: values, seen: {} }
  const create = createProductionBatch(place, tenant.people.branch_manager.id)
  await create(change)
  await create(change)
  const { data } = await productionBatchesOf(place.branchId)()
  const [batch] = data!
  expect(data).toHaveLength(1)
  expect(batch).toMatchObject({ status: 'in_progress', expected_yield: 20, yield_variance_pct: -10 })

  const before = await shelf()
  await setProductionBatchStatus({ batch: batch!, status: 'completed' })
  // Nobody keeps pesto: what it is made of is gone.
  expect(await shelf()).toEqual({ Tomatoes: 5, Basil: 9, Sauce: 18 })
  await expect(setProductionBatchStatus({ batch: batch!, status: 'completed' })).rejects.toThrow(
    'in the meantime',
  )
  // A batch that tastes wrong has used its tomatoes all the same.
  await setProductionBatchStatus({ batch: { ...batch!, status: 'completed' }, status: 'rejected' })
  expect(await shelf()).toEqual({ Tomatoes: 5, Basil: 9, Sauce: 0 })
  await setProductionBatchStatus({ batch: { ...batch!, status: 'rejected' }, status: 'in_progress' })
  expect(await shelf()).toEqual({ ...before, Sauce: 0 })
})

it('keeps what others have written on a prep sheet, and changes what was typed', async () => {
  const { place, product } = await newKitchen()
  const lineOf = async (name: string) => ({
    ...EMPTY_PREP_LINE,
    usage_factor: 1.5,
    id: crypto.randomUUID(),
    product_id: await product(name, 'kg', 3.5),
    opening_qty: 10,
    prepared_qty: 5,
    issued_qty: 8,
    wasted_qty: 1,
    closing_qty: null,
    unit_cost: 3.5,
  })
  const chips = await lineOf('Chips')
  const atClosing = { ...chips, closing_qty: 4 }
  expect([varianceOf(atClosing), varianceCost(atClosing)]).toEqual([2, 7])
  const id = await createPrepSheet(place, 'prep')
  await savePrepLines(id, [chips], [])
  const morning = (await readPrepSheet(id))!.items
  expect(morning).toEqual([{ ...chips, closing_qty: 0 }])

  // Both have opened it in the morning.
  const beans = await lineOf('Beans')
  await savePrepLines(id, [atClosing], morning)
  await savePrepLines(id, [...morning, beans], morning)
  const evening = (await readPrepSheet(id))!.items
  expect(evening).toEqual([{ ...beans, closing_qty: 0 }, atClosing])
  await savePrepLines(id, [atClosing], evening)
  expect((await readPrepSheet(id))!.items).toEqual([atClosing])
})
