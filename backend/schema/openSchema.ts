import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Database } from '../db/database'
import { openEmbedded } from '../db/embedded'
import { loadSchema, SCHEMA_DIR } from './load'

/** An empty database in memory with the whole schema, for tests of what the tables do by themselves. */
export async function openSchema(): Promise<Database> {
  const db = await openEmbedded()
  await db.exec(readFileSync(join(SCHEMA_DIR, '../platform/platform.sql'), 'utf8'))
  await loadSchema(db)
  return db
}

/** Inserts one row and gives its id. */
export async function insert(db: Database, table: string, row: Record<string, unknown>): Promise<string> {
  const columns = Object.keys(row)
  const { rows } = await db.query<{ id: string }>(
    `insert into ${table} (${columns}) values (${columns.map((_, at) => `$${at + 1}`)}) returning id`,
    Object.values(row),
  )
  return rows[0]?.id ?? ''
}

/** The first column of the first row. */
export async function value(db: Database, query: string, ...params: unknown[]): Promise<unknown> {
  const { rows } = await db.query(query, params)
  return Object.values(rows[0] ?? {})[0]
}

/** The books of a company, with their chart of accounts. What the branch sells is posted there. */
export async function openBook(db: Database, customer_id: string, branchId?: string): Promise<string> {
  const id = await insert(db, 'accounting_books', { customer_id, name: 'Books' })
  await db.query('select seed_default_coa($1)', [id])
  if (branchId) await db.query('update branches set book_id = $1 where id = $2', [id, branchId])
  return id
}
