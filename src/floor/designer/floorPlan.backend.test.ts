/*
 * Runs the layout's reads and writes against a test backend, with a fresh tenant, floor and two
 * tables for each test. A test takes a snapshot with page(), lets something else happen to the
 * same rows, then saves the snapshot, so the order of these steps is what is being tested. Setup
 * and outside changes go through plain SQL, while the code under test uses the client of a branch
 * manager.
 */
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend, type Tenant } from '../../../backend/testing'
import { tablesQuery } from '../tables/tables'
import { fixturesQuery, placeTable, saveFloorLayout, type TableChange, tillsWithout } from './floorPlan'
import { type Fixture, newFixture } from './layout'

/**
 * vi.mock is moved above the imports, so the object its factory returns has to be hoisted too. The
 * object stays the same throughout, and beforeEach puts the current tenant's client into it.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

let tenant: Tenant
let floorId: string
/**
 * Gives the id of the first row, or an empty string for a statement that returns none, such as the
 * updates below.
 */
const run = async (text: string, ...params: unknown[]) =>
  (await backend.context.db.query<{ id: string }>(text, params)).rows[0]?.id ?? ''
// The order matters: the client needs the tenant's manager, the floor needs the branch, and the
// tables need both ids.
beforeEach(async () => {
  tenant = await newTenant(backend)
  core.backendClient = await clientFor(backend, tenant.people.branch_manager)
  floorId = await run(
    `insert into floor_plans (branch_id, name) values ($1, 'Ground') returning id`,
    tenant.branchId,
  )
  await run(
    `insert into pos_tables (branch_id, floor_plan_id, table_number) select $1, $2, unnest(array['5', '6'])`,
    tenant.branchId,
    floorId,
  )
})

const tables = () => tablesQuery(tenant.branchId).queryFn()
const fixtures = () => fixturesQuery(floorId).queryFn()
/**
 * Fixtures are read by creation time and then by random id, so tests that draw several sort the
 * types before they compare.
 */
const drawn = async () => (await fixtures()).map(({ fixture_type }) => fixture_type)

const added = (type: string) => newFixture(crypto.randomUUID(), type)

/** The page as it is now, with what was changed on it. */
async function page(changes: Record<string, TableChange>, drawnFixtures?: readonly Fixture[]) {
  // Both are read at the moment of the call. A page kept in a variable therefore grows stale on
  // purpose when rows change afterwards.
  const [shown, stored] = [await tables(), await fixtures()]
  // Tests name a table by its number, but saveFloorLayout wants its id. A number that is not in
  // the branch throws here.
  const byId = Object.entries(changes).map(
    ([number, change]) => [shown.find((table) => table.table_number === number)!.id, change] as const,
  )
  return {
    branchId: tenant.branchId,
    floorId,
    tables: shown.filter(({ floor_plan_id }) => floor_plan_id === floorId),
    fixtures: stored,
    changes: new Map(byId),
    changedFixtures: drawnFixtures ?? stored,
  }
}

it('writes what was changed here, and leaves what others did to the same floor', async () => {
  const [tree, plant] = [added('tree'), added('plant')]
  await saveFloorLayout(await page({}, [tree, plant]))
  const moved = { ...tree, pos_x: 20 }
  // Compared with the stored tree and plant, this page moves the tree, adds a bar and drops the
  // plant.
  const layout = await page({ 5: { pos_x: 200, pos_y: 40 } }, [moved, added('bar')])
  // The office next door, meanwhile.
  await saveFloorLayout(await page({}, [tree, plant, added('sofa')]))
  await run(
    `update pos_tables set capacity = 8, pos_x = 20 where floor_plan_id = $1 and table_number = '6'`,
    floorId,
  )
  // The stale page knows nothing of the sofa or of table 6's new values. Both survive because only
  // differences from its own snapshot are written.
  const saved = await saveFloorLayout(layout)
  expect(await tables()).toMatchObject([
    { table_number: '5', pos_x: 200, pos_y: 40, capacity: 4 },
    { table_number: '6', pos_x: 20, capacity: 8 },
  ])
  expect([saved.tables.length, (await drawn()).toSorted()]).toEqual([2, ['bar', 'sofa', 'tree']])
  await saveFloorLayout(
    await page(
      {},
      (await fixtures()).map((each) => (each.id === tree.id ? { ...each, pos_x: 60 } : each)),
    ),
  )
  // The tree now stands at 60, but this page still claims to have seen it where it was first
  // drawn, so its move to 20 is refused.
  await expect(saveFloorLayout({ ...layout, fixtures: [tree], changedFixtures: [moved] })).rejects.toThrow(
    /Somebody else/,
  )
})

it('loses no fixture when a save fails half-way, and doubles none when it is tried again', async () => {
  await saveFloorLayout(await page({}, [added('bar')]))
  const unknown = { ...added('tree'), fixture_type: null as never }
  // This page also drops the bar. Additions are written before removals, so the refused insert
  // stops the save while the bar still stands.
  await expect(saveFloorLayout(await page({}, [unknown]))).rejects.toThrow()
  expect(await drawn()).toEqual(['bar'])

  // The new bar and tree keep their ids over both rounds, so the second upsert meets its own rows,
  // and deleting the old bar again finds nothing.
  const layout = await page({}, [added('bar'), added('tree')])
  // The first answer was lost.
  for (const _ of [1, 2]) await saveFloorLayout(layout)
  expect((await drawn()).toSorted()).toEqual(['bar', 'tree'])
  await saveFloorLayout(await page({}, []))
  expect(await drawn()).toEqual([])
})

it('says so when somebody else has put a table there or taken one away', async () => {
  const layout = await page({ 5: { pos_x: 200 } })
  await run(
    `insert into pos_tables (branch_id, floor_plan_id, table_number) values ($1, $2, '7')`,
    tenant.branchId,
    floorId,
  )
  // The count is checked after the writing, so table 5 has already moved to 200 when this fails.
  await expect(saveFloorLayout(layout)).rejects.toThrow(
    'Verification failed: expected 2 tables but found 3 in database',
  )
  const next = await page({ 5: { pos_x: 220 } })
  await run(
    `update pos_tables set floor_plan_id = null where floor_plan_id = $1 and table_number = '5'`,
    floorId,
  )
  // The update expects the table to be on this floor still. It no longer is, so 220 is not written
  // and 200 remains below.
  await expect(saveFloorLayout(next)).rejects.toThrow('changed in the meantime')
  const [five] = await tables()
  expect(five).toMatchObject({ floor_plan_id: null, pos_x: 200 })
  // The middle for a table of 80 by 80: (800 - 80) / 2 = 360 and (600 - 80) / 2 = 260.
  expect(await placeTable(floorId, five!)).toMatchObject({ floor_plan_id: floorId, pos_x: 360, pos_y: 260 })
})

it('names the tills that show something else once a section has gone', async () => {
  const section = (name: string) =>
    run(
      'insert into floor_sections (branch_id, floor_plan_id, name) values ($1, $2, $3) returning id',
      tenant.branchId,
      floorId,
      name,
    )
  const [patio, bar] = [await section('Patio'), await section('Bar')]
  const limitTo = (id: string) =>
    run('insert into terminal_sections (terminal_id, section_id) values ($1, $2)', tenant.terminalId, id)
  // A till without any limits has no rows in terminal_sections, and the inner join leaves it out.
  expect(await tillsWithout(tenant.branchId, [patio])).toEqual([])
  await limitTo(patio)
  // Limited to Patio alone, the till loses nothing when Bar goes, so there is no sentence for it.
  expect(await tillsWithout(tenant.branchId, [bar])).toEqual([])
  expect(await tillsWithout(tenant.branchId, [patio])).toEqual([
    expect.stringContaining('showed nothing else, and then shows every table'),
  ])
  await limitTo(bar)
  expect(await tillsWithout(tenant.branchId, [patio])).toEqual([
    expect.stringContaining('then shows only Bar, and hides the tables that stood here'),
  ])
})
