/*
 * Redraws a shop's floors and tables at random until closing, while others may be using them. It
 * signs in as the branch manager and then repeats one pattern: pause, pick one way of changing the
 * plan, run it in the tab and log how it ended. Each way reads the present tables or floors afresh
 * before it writes, and a refusal is logged without stopping the evening.
 */
import type { Clock } from './clock'
import { newDevice } from './device'
import type { MortalBackend } from './mortalBackend'
import type { Random } from './random'
import type { Shop } from './shop'

const load = async () => ({
  ...(await import('@/core/writes')),
  ...(await import('@/floor/designer/floorPlan')),
  ...(await import('@/floor/designer/layout')),
  ...(await import('@/floor/tables/tables')),
})

interface Redrawing {
  clock: Clock
  backend: MortalBackend
  shop: Shop
  random: Random
  story: string[]
}

const SECOND = 1000
/**
 * Deleting stops here: with four tables one may go, with three none.
 */
const FEWEST_TABLES = 3
/** Few: what is drawn anew soon has the number of a table that has gone. */
const NUMBERS = ['1', '2', '3', '4', '5']

/** An office that can't wait until the guests have left: it draws, moves, renames and deletes all evening. */
export async function redrawUntil(closing: number, { clock, backend, shop, random, story }: Redrawing) {
  const { branchId, people } = shop.tenant
  const device = newDevice(backend.alive, { clock })
  const tab = await clock.during(device.openTab(load))
  const { email, password } = people.branch_manager
  const signIn = () => tab.client.backendClient.auth.signInWithPassword({ email, password })
  // Tries again every five seconds for as long as signing in returns an error, so the drawing may
  // start late.
  while ((await tab.run(signIn)).error) await clock.sleep(5 * SECOND)

  const tables = () => tab.tablesQuery(branchId).queryFn()
  const floors = () => tab.floorsQuery(branchId).queryFn()
  const isNew = { id: '', isNew: true, seen: {} }
  // The new id comes after the spread and so replaces the blank one. It is drawn by crypto and not
  // from the seed, and differs from run to run.
  const add = (table: 'floor_plans' | 'floor_sections' | 'pos_tables', row: object) =>
    tab.saveRow(table, { branch_id: branchId })({ ...isNew, id: crypto.randomUUID(), changes: row })
  // The lowest number not in use: with 1, 2 and 4 taken it is 3. With all five taken it is
  // undefined, and the callers then change nothing.
  const freeNumber = async () => {
    const taken = new Set((await tables()).map(({ table_number }) => table_number))
    return NUMBERS.find((number) => !taken.has(number))
  }

  // The keys are what the story shows. Their order counts as well, since the pick goes by
  // position: a way added in the middle changes what old seeds do.
  const WAYS = {
    async 'draws the floor'() {
      const floor = random.pick(await floors())
      const shown = (await tables()).filter(({ floor_plan_id }) => floor_plan_id === floor.id)
      const changes = shown.map(({ id }) => {
        const place = tab.draggedTo(random.upTo(800), random.upTo(600))
        // Seats from 2 to 7, as upTo stays below 6.
        return [id, { ...place, capacity: 2 + random.upTo(6) }] as const
      })
      const fixtures = await tab.fixturesQuery(floor.id).queryFn()
      // Keeps the last three and adds a plant, so five fixtures become four and the floor never
      // fills up.
      const changedFixtures = [...fixtures.slice(-3), tab.newFixture(crypto.randomUUID(), 'plant')]
      const layout = { branchId, floorId: floor.id, tables: shown, fixtures, changedFixtures }
      await tab.saveFloorLayout({ ...layout, changes: new Map(changes) })
    },
    async 'adds a table'() {
      const table_number = await freeNumber()
      if (table_number)
        await add('pos_tables', { table_number, floor_plan_id: random.pick(await floors()).id })
    },
    async 'deletes a table'() {
      const all = await tables()
      if (all.length > FEWEST_TABLES) await tab.deleteRow('pos_tables', random.pick(all).id)
    },
    async 'renames a table'() {
      const { id } = random.pick(await tables())
      const table_number = await freeNumber()
      if (table_number) await tab.updateExpected('pos_tables', id, {}, { table_number })
    },
    async 'frees a table by hand'() {
      await tab.updateExpected('pos_tables', random.pick(await tables()).id, {}, { status: 'available' })
    },
    async 'deletes a floor'() {
      const all = await floors()
      if (all.length > 1) await tab.deleteRow('floor_plans', random.pick(all).id)
    },
    async 'adds a floor'() {
      const floor_level = (await floors()).length
      // The level is the number of floors so far, and none is added once there are three.
      if (floor_level < 3) await add('floor_plans', { name: `Floor ${floor_level}`, floor_level })
    },
    async 'places what stands on no floor'() {
      const floor = random.pick(await floors())
      for (const table of await tables()) {
        if (!table.floor_plan_id) await tab.placeTable(floor.id, table)
      }
    },
  }

  while (clock.now() < closing) {
    await clock.sleep(random.upTo(8 * SECOND))
    const [name, work] = random.pick(Object.entries(WAYS))
    // Both endings become text, so a rejected change is part of the story and the loop goes on.
    const outcome = await tab.run(work).then(
      () => 'done',
      (error) => String(error.message ?? error),
    )
    story.push(`${new Date(clock.now()).toISOString().slice(11, 19)} office ${name}: ${outcome}`)
  }
  tab.kill()
}
