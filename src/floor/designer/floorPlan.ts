import { backendClient } from '@/core/backendClient'
import { changeSeenRow, type Row, reachedRow, updateExpected } from '@/core/writes'
import { counted } from '@/shared/counted'
import { isSame } from '@/ui/record/formValues'
import type { PosTable } from '../tables/tables'
import { type Fixture, NEW_TABLE_PLACE, type Placement } from './layout'

export type Floor = Row<'floor_plans'>
export type FloorSection = Row<'floor_sections'>

/** What has been changed of tables and waits for "Save Layout", by the table's id. */
export type TableChanges = ReadonlyMap<string, TableChange>
export type TableChange = Partial<Placement & Pick<PosTable, 'capacity' | 'section_id'>>

export const floorsQuery = (branchId: string) => ({
  queryKey: ['floor_plans', branchId, 'designer'],
  async queryFn(): Promise<Floor[]> {
    const { data } = await backendClient
      .from('floor_plans')
      .select('*')
      .eq('branch_id', branchId)
      .order('floor_level')
      .order('name')
      .throwOnError()
    return data
  },
})

export const sectionsQuery = (floorId: string) => ({
  queryKey: ['floor_sections', floorId, 'designer'],
  async queryFn(): Promise<FloorSection[]> {
    const { data } = await backendClient
      .from('floor_sections')
      .select('*')
      .eq('floor_plan_id', floorId)
      .order('name')
      .throwOnError()
    return data
  },
})

export const fixturesQuery = (floorId: string) => ({
  queryKey: ['floor_fixtures', floorId, 'designer'],
  queryFn: () => readFixtures(floorId),
})

async function readFixtures(floorId: string): Promise<Fixture[]> {
  const { data } = await backendClient
    .from('floor_fixtures')
    .select('id, fixture_type, pos_x, pos_y, width, height, rotation')
    .eq('floor_plan_id', floorId)
    .order('created_at')
    .order('id')
    .throwOnError()
  return data
}

/** Puts a table that stands on no floor on this one. */
export const placeTable = (floorId: string, { id }: Pick<PosTable, 'id'>) =>
  updateExpected('pos_tables', id, { floor_plan_id: null }, { floor_plan_id: floorId, ...NEW_TABLE_PLACE })

export interface Layout {
  branchId: string
  floorId: string
  /** As they were read. */
  tables: readonly PosTable[]
  changes: TableChanges
  fixtures: readonly Fixture[]
  /** What the floor shall have in place of these. */
  changedFixtures: readonly Fixture[]
}

/** As many requests as a browser sends to one server at once. */
const AT_ONCE = 6

/**
 * Writes what was changed and reads it back. A second try after a failure at any step ends with the same floor, and what
 * others have drawn there meanwhile stays.
 */
export async function saveFloorLayout({ branchId, floorId, ...layout }: Layout) {
  await forEach([...layout.changes], ([id, change]) =>
    updateExpected('pos_tables', id, { floor_plan_id: floorId }, change),
  )
  const { added, moved, removed } = changeOfFixtures(layout.fixtures, layout.changedFixtures)
  if (added.length > 0) {
    const rows = added.map((fixture) => ({ ...fixture, branch_id: branchId, floor_plan_id: floorId }))
    // An attempt whose answer was lost may have written them.
    const { data } = await backendClient.from('floor_fixtures').upsert(rows).select('id').throwOnError()
    reachedRow(data)
  }
  await forEach(moved, ({ id, seen, place }) => changeSeenRow('floor_fixtures', id, seen, place))
  if (removed.length > 0) {
    await backendClient.from('floor_fixtures').delete().in('id', removed).select('id').throwOnError()
  }

  const [{ data: tables }, fixtures] = await Promise.all([
    backendClient.from('pos_tables').select('*').eq('floor_plan_id', floorId).throwOnError(),
    readFixtures(floorId),
  ])
  expectCount('tables', layout.tables, tables)
  const there = new Set(fixtures.map(({ id }) => id))
  expectCount(
    'new fixtures',
    added,
    added.filter(({ id }) => there.has(id)),
  )
  const isElsewhere = tables.some((table) => {
    const { pos_x = table.pos_x, pos_y = table.pos_y } = layout.changes.get(table.id) ?? {}
    return table.pos_x !== pos_x || table.pos_y !== pos_y
  })
  if (isElsewhere) throw new Error('Verification failed: table positions did not persist correctly')
  return { tables, fixtures }
}

async function forEach<Entry>(entries: readonly Entry[], write: (entry: Entry) => Promise<unknown>) {
  for (let start = 0; start < entries.length; start += AT_ONCE) {
    await Promise.all(entries.slice(start, start + AT_ONCE).map(write))
  }
}

function changeOfFixtures(before: readonly Fixture[], after: readonly Fixture[]) {
  const known = new Map(before.map((fixture) => [fixture.id, fixture]))
  const kept = new Set(after.map(({ id }) => id))
  return {
    added: after.filter(({ id }) => !known.has(id)),
    moved: after.flatMap(({ id, ...place }) => {
      const { id: _, ...seen } = { id, ...place, ...known.get(id) }
      return isSame(seen, place) ? [] : [{ id, seen, place }]
    }),
    removed: before.flatMap(({ id }) => (kept.has(id) ? [] : [id])),
  }
}

function expectCount(what: string, expected: readonly unknown[], found: readonly unknown[]): void {
  if (expected.length === found.length) return
  throw new Error(
    `Verification failed: expected ${expected.length} ${what} but found ${found.length} in database`,
  )
}

/** What tills that are limited to some sections show once these are gone: one sentence for each that it concerns. */
export async function tillsWithout(branchId: string, sectionIds: readonly string[]): Promise<string[]> {
  const { data } = await backendClient
    .from('terminals')
    .select('terminal_code, terminal_sections!inner(section_id, floor_sections(name))')
    .eq('branch_id', branchId)
    .order('terminal_code')
    .throwOnError()
  return data.flatMap(({ terminal_code: till, terminal_sections: sections }) => {
    const left = sections.filter(({ section_id }) => !sectionIds.includes(section_id))
    if (left.length === sections.length) return []
    const names = left.map(({ floor_sections }) => floor_sections?.name).join(', ')
    return names
      ? `${till} then shows only ${names}, and hides the tables that stood here.`
      : `${till} showed nothing else, and then shows every table.`
  })
}

/** What becomes of the tables, where there are any. */
export const tablesLeft = (number: number, where: string): string =>
  number === 0 ? '' : `That leaves ${counted(number, 'table')} ${where}`
