import { addDays, sastDateString } from '../../src/shared/tradingDay'
import type { Sql } from '../db/database'

export type Row = Record<string, unknown>

/** Inserts the rows in their order; what a row leaves out gets the column's default. */
export async function insertRows(sql: Sql, table: string, rows: Row[]): Promise<void> {
  const alike = new Map<string, Row[]>()
  for (const row of rows) {
    const columns = Object.keys(row)
      .filter((column) => row[column] !== undefined)
      .join(', ')
    const group = alike.get(columns)
    if (group) group.push(row)
    else alike.set(columns, [row])
  }
  for (const [columns, group] of alike) {
    await sql.query(
      `insert into ${table} (${columns}) select ${columns} from jsonb_populate_recordset(null::${table}, $1)`,
      [JSON.stringify(group)],
    )
  }
}

/** Numbers from 0 up to 1 that look random and are the same in every build. */
export function randomFrom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

export function pick<Item>(random: () => number, items: readonly Item[]): Item {
  return items[Math.floor(random() * items.length)]!
}

/** The trading day that many days from today. */
export const day = (offset: number) => addDays(sastDateString(), offset)

/** A moment of that day by the clock on the wall, such as `at(-1, '18:30')`. */
export const at = (offset: number, time: string) => `${day(offset)}T${time}+02:00`
