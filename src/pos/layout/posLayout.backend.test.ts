/*
 * Runs the layout's queries and writes against a test backend: which tiles a view holds, who may
 * move them, and how departments change places. One tenant with its branches, departments and
 * products is set up for all tests, and they run in order on the same data: the first expects the
 * tile order that the second then changes. The app's client is replaced by an object whose
 * property decides who is signed in.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { RowChangedError } from '@/core/writes'
import { sortCatalogue } from '@/terminal/catalogue/catalogueView'
import {
  type Backend,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { ALL_ITEMS, departmentsQuery, saveTiles, swapDepartments, tilesQuery, UNASSIGNED } from './posLayout'
import { placesFor, toPlace } from './tileOrder'

/**
 * Mocks are lifted above the imports, so the object has to be hoisted with them. Assigning its
 * property later switches the user for the calls that follow.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let cafe: Tenant
let airport: string
let drinks: string

/**
 * Goes to the database directly and not through the signed-in client, to prepare data and to check
 * what was stored.
 */
const sql = async (text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Record<string, string>>(text, params)).rows

beforeAll(async () => {
  backend = await startTestBackend()
  cafe = await newTenant(backend)
  core.backendClient = await clientFor(backend, cafe.people.branch_manager)
  // Has to exist before the products, as the last insert lists them at each branch the tenant has
  // by then.
  const [branch] = await sql(
    `insert into branches (customer_id, name, code) values ($1, 'Airport', 'AIR') returning id`,
    cafe.id,
  )
  airport = branch!.id!
  const [department] = await sql(
    `insert into department_groups (tenant_id, name) values ($1, 'Drinks') returning id`,
    cafe.id,
  )
  drinks = department!.id!
  // Each product stands for one case: Latte is in a department below Drinks, Old is inactive,
  // Water is in a department that tills don't show, and Bag is in none.
  await sql(
    `with coffee as (insert into department_groups (tenant_id, parent_id, name) values ($1, $2, 'Coffee') returning id),
     staff as (
       insert into department_groups (tenant_id, parent_id, name, show_on_pos) values ($1, $2, 'Staff', false) returning id),
     sold as (
       insert into products (customer_id, name, sku, retail_incl, is_active, department_group_id)
       select $1, name, name, 40, name <> 'Old', place
       from (values
         ('Cola', $2::uuid), ('Latte', (select id from coffee)), ('Old', (select id from coffee)),
         ('Water', (select id from staff)), ('Bag', null)) product (name, place)
       returning id)
     insert into branch_products (branch_id, product_id, price) select b.id, sold.id, 40 from sold, branches b
     where b.customer_id = $1`,
    cafe.id,
    drinks,
  )
})
afterAll(() => backend.close())

async function tilesOf(view: string) {
  const departments = await departmentsQuery(cafe.id).queryFn()
  return sortCatalogue(await tilesQuery(cafe.branchId, departments, view).queryFn(), 'manual')
}
const namesIn = async (view: string) => (await tilesOf(view)).map(({ product }) => product.name)

it('shows of a department what a till shows when it is opened', async () => {
  expect(await namesIn(drinks)).toEqual(['Cola', 'Latte'])
  expect(await namesIn(UNASSIGNED)).toEqual(['Bag'])
  // Water appears here because this view doesn't filter by department; Old is still left out.
  expect(await namesIn(ALL_ITEMS)).toEqual(['Bag', 'Cola', 'Latte', 'Water'])
})

it('moves tiles of one store, unless another has moved them or they are another’s', async () => {
  const tiles = await tilesOf(drinks)
  // Latte, at index 1, goes to the front.
  const moved = placesFor(toPlace(tiles[1]!.id, 0)(tiles))
  await saveTiles(cafe.branchId, moved)
  expect(await namesIn(drinks)).toEqual(['Latte', 'Cola'])

  // Somebody who still sees the old order.
  await expect(saveTiles(cafe.branchId, moved)).rejects.toThrow(RowChangedError)
  await expect(saveTiles(airport, moved)).rejects.toMatchObject({ code: '42501' })
  // A manager of the other branch, who is refused at this one.
  const colleague = await newPerson(backend, 'branch_manager', { tenantId: cafe.id, branchId: airport })
  const own = core.backendClient
  core.backendClient = await clientFor(backend, colleague)
  await expect(saveTiles(cafe.branchId, moved)).rejects.toMatchObject({ code: '42501' })
  // Put back before reading again, as the queries use whoever is signed in.
  core.backendClient = own
  expect(await namesIn(drinks)).toEqual(['Latte', 'Cola'])
  // Both branches list the same products, yet the move gave those at the airport no position.
  expect(
    await sql('select id from branch_products where branch_id = $1 and button_position is not null', airport),
  ).toEqual([])
})

it('moves a department past its neighbour, also where several share a place', async () => {
  const top = async () => (await departmentsQuery(cafe.id).queryFn()).filter(({ parent_id }) => !parent_id)
  await sql('insert into department_groups (tenant_id, name) select $1, unnest($2::text[])', cafe.id, [
    'A',
    'B',
  ])
  // With all at 0 the name decides. If A, B and Drinks are the top ones, swapping the first two
  // numbers them anew: B keeps 0, A gets 1 and Drinks 2.
  await sql('update department_groups set sort_order = 0 where tenant_id = $1', cafe.id)
  const before = await top()
  const [first, second, ...others] = before
  await swapDepartments(await departmentsQuery(cafe.id).queryFn(), [second!, first!])
  const names = (departments: typeof before) => departments.map(({ name }) => name)
  expect(names(await top())).toEqual(names([second!, first!, ...others]))
})
