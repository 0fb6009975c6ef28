import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { loadSchema } from '../schema/load'
import { seed } from '../seed/seed'
import type { Database, Sql } from './database'
import { PROJECT_DIR, schemaFingerprint } from './files'

/** The businesses' day: South Africa keeps UTC+2 all year. */
export function today(): string {
  return new Date(Date.now() + 2 * 3_600_000).toISOString().slice(0, 10)
}

/** Fills an empty database: the platform's own part, the tables, the row rules, the demonstration company. */
export async function buildDatabase(sql: Sql): Promise<void> {
  await sql.exec(readFileSync(join(PROJECT_DIR, 'backend/platform/platform.sql'), 'utf8'))
  await loadSchema(sql)
  await seed(sql)
  await sql.query('insert into internal.deployment (schema_fingerprint, seeded_on) values ($1, $2)', [
    schemaFingerprint(),
    today(),
  ])
}

export interface Deployment {
  schema_fingerprint: string
  seeded_on: string
}

export async function readDeployment(sql: Sql): Promise<Deployment | undefined> {
  return (await sql.query<Deployment>('select schema_fingerprint, seeded_on from internal.deployment'))
    .rows[0]
}

/** Any number; whoever prepares the same server at the same time waits here. */
const PREPARING = 518_000

/** Fills a database server that is still empty; one that holds data is never changed. */
export async function prepareServer(db: Database, say: (line: string) => void): Promise<void> {
  await db.transaction(async (sql) => {
    await sql.query('set local statement_timeout = 0')
    await sql.query('select pg_advisory_xact_lock($1)', [PREPARING])
    const { rows } = await sql.query<{ made: boolean }>(
      `select to_regclass('internal.deployment') is not null as made`,
    )
    if (!rows[0]!.made) return buildDatabase(sql)
    const made = await readDeployment(sql)
    if (made?.schema_fingerprint !== schemaFingerprint()) {
      say(
        'The schema files have changed since the database behind DATABASE_URL was made; an empty one gets them.',
      )
    }
  })
}
