import { stableStringify } from '@/shared/stableJson'
import { backendClient } from './backendClient'
import type { Database, Json } from './database.types'
import { IDS_PER_REQUEST } from './readPages'
import { noteRefusal } from './refusals'

type Tables = Database['public']['Tables']
export type TableName = keyof Tables & string
export type Row<Table extends TableName> = Tables[Table]['Row']
export type Insert<Table extends TableName> = Tables[Table]['Insert']
export type Update<Table extends TableName> = Tables[Table]['Update']

// The client's types follow one table named in the code; these functions take any, so they step around them
// here, once. Their own signatures keep every caller typed.
// biome-ignore lint/suspicious/noExplicitAny: see above
const anyTable = (name: TableName) => backendClient.from(name as any) as any

/**
 * Writes a document and its lines, or neither. The ids are made by the caller before the first attempt: what an attempt
 * without an answer has left there is replaced.
 */
export async function insertWithLines<Header extends TableName, Line extends TableName>(
  header: { table: Header; row: Insert<Header> & { id: string } },
  lines: { table: Line; rows: Insert<Line>[] },
): Promise<Row<Header>> {
  const { data } = await backendClient
    .rpc('insert_with_lines', {
      _table: header.table,
      _row: header.row as Json,
      _line_table: lines.table,
      _lines: lines.rows as Json,
    })
    .throwOnError()
  return data as unknown as Row<Header>
}

/** Somebody else changed the row first, or it is gone, or the caller may not change it. */
export class RowChangedError extends Error {
  override readonly name = 'RowChangedError'
}

const OUT_OF_REACH = 'Nothing was changed: you may not change this record, or it no longer exists.'
const CHANGED_MEANWHILE = 'This record was changed in the meantime. Reload it and try again.'

/**
 * The row that a direct update or delete has reached. Row rules hide what they refuse: who may not change a row is
 * told of no error, so each of them asks for its row back, and none at all is a refusal.
 */
export function reachedRow<Found>(rows: readonly Found[], refusal = OUT_OF_REACH): Found {
  const [row] = rows
  if (row) return row
  noteRefusal()
  throw new RowChangedError(refusal)
}

export async function deleteRow(table: TableName, id: string): Promise<void> {
  const { data, error } = await anyTable(table).delete().eq('id', id).select('id')
  if (error) throw error
  reachedRow(data)
}

const refusalOf = (expected: object) => (Object.keys(expected).length > 0 ? CHANGED_MEANWHILE : OUT_OF_REACH)

function whileStill(expected: object, request: ReturnType<ReturnType<typeof anyTable>['update']>) {
  return Object.entries(expected).reduce(
    (found, [column, value]) => (value === null ? found.is(column, null) : found.eq(column, value)),
    request,
  )
}

/**
 * Changes one row only while it is in the state that the user saw, and returns it as it then stands. Nothing is
 * expected where the last word counts, such as for a switch.
 */
export async function updateExpected<Table extends TableName>(
  table: Table,
  id: string,
  expected: Partial<Row<Table>>,
  changes: Update<Table>,
): Promise<Row<Table>> {
  const { data, error } = await whileStill(expected, anyTable(table).update(changes).eq('id', id)).select()
  if (error) throw error
  return reachedRow(data, refusalOf(expected))
}

/**
 * The same change to many rows, each only while it is in the state that the user saw. Returns how many it has reached;
 * none at all is a refusal. A long list goes in several requests: what failed may be sent again whole.
 */
export async function updateEach<Table extends TableName>(
  table: Table,
  ids: readonly string[],
  expected: Partial<Row<Table>>,
  changes: Update<Table>,
): Promise<number> {
  const reached: { id: string }[] = []
  for (let start = 0; start < ids.length; start += IDS_PER_REQUEST) {
    const chunk = ids.slice(start, start + IDS_PER_REQUEST)
    const request = anyTable(table).update(changes).in('id', chunk)
    const { data } = await whileStill(expected, request).select('id').throwOnError()
    reached.push(...data)
  }
  if (ids.length > 0) reachedRow(reached, refusalOf(expected))
  return reached.length
}

/** Null for a row that isn't there, or that the caller may not see. */
export async function readRow<Table extends TableName>(table: Table, id: string): Promise<Row<Table> | null> {
  const { data } = await anyTable(table).select().eq('id', id).maybeSingle().throwOnError()
  return data
}

interface Change {
  id: string
  isNew: boolean
  changes: object
  seen: object
}

/**
 * Saves what a form hands over as a row of a table. `fixed` are the columns of a new row that no field shows, such as
 * its company. An answer may get lost: what has landed already is known again.
 */
export function saveRow<Table extends TableName>(table: Table, fixed: Partial<Insert<Table>> = {}) {
  return async ({ id, isNew, changes, seen }: Change): Promise<Row<Table>> => {
    if (!isNew) return changeSeenRow(table, id, seen, changes)
    const { data, error } = await anyTable(table)
      .insert({ ...fixed, ...changes, id })
      .select()
      .single()
    if (!error) return data
    // It may have been made by an attempt before this one, and its fields corrected since.
    const made = error.code === DUPLICATE && (await readRow(table, id))
    if (!made) throw error
    // Nobody may change rows of some tables, such as payments.
    if (holdsAll(made, changes)) return made
    return updateExpected(table, id, {}, changes as Update<Table>)
  }
}

const DUPLICATE = '23505'

const holdsAll = (row: object, values: object) =>
  Object.entries(values).every(
    ([column, value]) => stableStringify((row as Record<string, unknown>)[column]) === stableStringify(value),
  )

/** What is compared stands in the address, of which servers take some 8 kB for all fields together. */
const LONGEST_COMPARED = 200

/** Lists and objects have no form that a filter could compare. */
const isComparable = (value: unknown) =>
  value === null || (typeof value !== 'object' && String(value).length <= LONGEST_COMPARED)

/** A backend of an earlier release doesn't have it yet. */
const UNKNOWN_PROCEDURE = 'PGRST202'

/** Changes a row only while it holds what the user saw in the changed fields, whatever they hold. */
async function updateSeen<Table extends TableName>(
  table: Table,
  id: string,
  seen: object,
  changes: object,
): Promise<Row<Table>> {
  const compared = Object.fromEntries(Object.entries(seen).filter(([, value]) => isComparable(value)))
  const update = () => updateExpected(table, id, compared as Partial<Row<Table>>, changes as Update<Table>)
  if (Object.keys(compared).length === Object.keys(seen).length) return update()
  const { data, error } = await backendClient.rpc('change_seen_row', {
    _table: table,
    _id: id,
    _seen: seen as Json,
    _changes: changes as Json,
  })
  if (error?.code === UNKNOWN_PROCEDURE) return update()
  if (error) throw error
  return reachedRow(data ? [data as unknown as Row<Table>] : [])
}

/** What a page has read and changed, against what the row holds by now: whoever was first is never overwritten unseen. */
export async function changeSeenRow<Table extends TableName>(
  table: Table,
  id: string,
  seen: object,
  changes: object,
): Promise<Row<Table>> {
  try {
    return await updateSeen(table, id, seen, changes)
  } catch (error) {
    if (!(error instanceof RowChangedError)) throw error
    const row = await readRow(table, id)
    if (row && holdsAll(row, changes)) return row
    const wasChanged = row && !holdsAll(row, seen)
    throw new RowChangedError(wasChanged ? CHANGED_UNDER_FORM : OUT_OF_REACH)
  }
}

/**
 * Makes the one row that a place has of a table, such as its settings. Where another page was first, its user has to see
 * that one before it is changed.
 */
export async function insertOnlyRow<Table extends TableName>(
  table: Table,
  row: Insert<Table>,
): Promise<Row<Table>> {
  const { data, error } = await anyTable(table).insert(row).select().single()
  if (error?.code === DUPLICATE) throw new RowChangedError(CHANGED_UNDER_FORM)
  if (error) throw error
  return data
}

export const CHANGED_UNDER_FORM =
  'Somebody else has changed this meanwhile. Your changes are still here: check them, then save again.'
