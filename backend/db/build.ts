import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { loadSchema } from '../schema/load'
import type { Sql } from './database'
import { PROJECT_DIR, schemaFingerprint } from './files'

/** The businesses' day: South Africa keeps UTC+2 all year. */
export function today(): string {
  return new Date(Date.now() + 2 * 3_600_000).toISOString().slice(0, 10)
}

/** Fills an empty database: the platform's own part, the tables, the row rules, the demonstration company. */
export async function buildDatabase(sql: Sql): Promise<void> {
  await sql.exec(readFileSync(join(PROJECT_DIR, 'backend/platform/platform.sql'), 'utf8'))
  await loadSchema(sql)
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
  return (await sql.query<Deployment>('select schema_fingerprint, seeded_on from internal.deployment')).rows[0]
}
