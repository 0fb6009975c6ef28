import { loadSchema } from '../schema/load'
import { PLATFORM } from '../schema/recordSchema'
import { seedDeployment } from '../seed/platform'
import { seed } from '../seed/seed'
import { StartError } from '../startError'
import type { Database, Sql } from './database'
import { schemaFingerprint } from './files'
import { type Purpose, refuseOther } from './purpose'
import { renewSchema } from './renew'
import { refuseUnfitServer } from './serverNeeds'

/** The businesses' day: South Africa keeps UTC+2 all year. */
export function today(): string {
  return new Date(Date.now() + 2 * 3_600_000).toISOString().slice(0, 10)
}

/** Fills an empty database: the platform's own part, the tables, the row rules, and what its purpose asks for. */
export async function buildDatabase(sql: Sql, purpose: Purpose = 'demonstration'): Promise<void> {
  await sql.exec(PLATFORM)
  await loadSchema(sql)
  await (purpose === 'business' ? seedDeployment(sql) : seed(sql))
  await noteDeployment(sql, {
    schema_fingerprint: schemaFingerprint(),
    seeded_on: today(),
    purpose,
    told: [],
  })
}

export interface Deployment {
  schema_fingerprint: string
  seeded_on: string
  purpose: Purpose
  told: string[]
}

/** Also of an earlier release, whose databases were demonstrations. */
export async function readDeployment(sql: Sql): Promise<Deployment | undefined> {
  const { rows } = await sql.query<Deployment>(
    `select schema_fingerprint, seeded_on, coalesce(to_jsonb(made) ->> 'purpose', 'demonstration') as purpose,
       array(select jsonb_array_elements_text(to_jsonb(made) -> 'told')) as told
     from internal.deployment made`,
  )
  return rows[0]
}

async function noteDeployment(
  sql: Sql,
  { schema_fingerprint, seeded_on, purpose, told }: Deployment,
): Promise<void> {
  await sql.query(
    'insert into internal.deployment (schema_fingerprint, seeded_on, purpose, told) values ($1, $2, $3, $4)',
    [schema_fingerprint, seeded_on, purpose, told],
  )
}

/** Gives what an earlier release has stored the schema of this one, or changes nothing. */
export async function renewDatabase(sql: Sql, made: Deployment, say: (line: string) => void): Promise<void> {
  say('This release has another schema. The data moves over; tills sell meanwhile, and send it later ...')
  const startedAt = performance.now()
  await renewSchema(sql)
  await noteDeployment(sql, { ...made, schema_fingerprint: schemaFingerprint() })
  say(`The data has moved, in ${Math.ceil((performance.now() - startedAt) / 1000)} s.`)
}

/** Somebody else's tables: a release would have to move them as well. */
const STRANGE = `
  select relname as name from pg_class
  where relkind in ('r', 'v') and relnamespace::regnamespace::text !~ '^(pg_|information_schema$)' limit 1`

/** Any number; whoever prepares the same server at the same time waits here. */
const PREPARING = 518_000

/** Fills a database server that is still empty, and renews one that an earlier release has made. */
export async function prepareServer(
  db: Database,
  say: (line: string) => void,
  purpose: Purpose = 'demonstration',
): Promise<void> {
  await db.transaction(async (sql) => {
    await sql.query('set local statement_timeout = 0')
    await sql.query('select pg_advisory_xact_lock($1)', [PREPARING])
    const { rows } = await sql.query<{ made: boolean }>(
      `select to_regclass('internal.deployment') is not null as made`,
    )
    const made = rows[0]!.made ? await readDeployment(sql) : undefined
    if (made) refuseOther(made.purpose, purpose, 'This database')
    if (made?.schema_fingerprint === schemaFingerprint()) return
    await refuseUnfitServer(sql)
    if (!made) {
      const strange = await sql.query<{ name: string }>(STRANGE)
      for (const { name } of strange.rows) {
        throw new StartError(
          `The database behind DATABASE_URL holds something else (${name}). Create one for Tillora alone.`,
        )
      }
      return buildDatabase(sql, purpose)
    }
    await renewDatabase(sql, made, say).catch((error: Error) => {
      throw new StartError(`The data could not move to this release; nothing was changed. ${error.message}`, {
        cause: error,
      })
    })
  })
}
