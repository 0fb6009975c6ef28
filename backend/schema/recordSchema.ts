import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Sql } from '../db/database'
import { loadSchema } from './load'

/** What a hosted project brings by itself. */
export const PLATFORM = readFileSync(join(import.meta.dirname, '../platform/platform.sql'), 'utf8')

/** Makes the tables, their procedures and the row rules in an empty database, and gives the statements that did it. */
export async function recordSchema(db: Sql): Promise<string[]> {
  await db.exec(PLATFORM)
  const texts: string[] = []
  await loadSchema({
    query: db.query,
    async exec(text) {
      texts.push(text)
      await db.exec(text)
    },
  })
  return texts
}
