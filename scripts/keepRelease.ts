import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { brotliCompressSync, constants } from 'node:zlib'
import type { Sql } from '../backend/db/database'
import { openEmbedded } from '../backend/db/embedded'
import { PROJECT_DIR } from '../backend/db/files'
import { openWithSignUp } from '../backend/db/lastRelease'
import { PLATFORM, recordSchema } from '../backend/schema/recordSchema'
import { startTestBackend } from '../backend/testing'

/*
 * Keeps the database of a release, with the demonstration company and one that has just been opened: what the next release has to
 * take over. To be run when a release goes out: `npx tsx scripts/keepRelease.ts`
 */

const SCHEMAS = ['public', 'internal', 'access', 'auth', 'storage']

/** As text, for numbers and times must come back as they were. */
async function rowsOf(sql: Sql): Promise<string[]> {
  const { rows: tables } = await sql.query<{ name: string; columns: string }>(
    `select format('%I.%I', nspname, relname) as name, string_agg(quote_ident(attname), ', ' order by attnum) as columns
     from pg_class c join pg_namespace n on n.oid = relnamespace
     join pg_attribute on attrelid = c.oid and attnum > 0 and not attisdropped and attgenerated = ''
     where relkind = 'r' and nspname = any ($1) group by 1 order by 1`,
    [SCHEMAS],
  )
  const texts: string[] = []
  for (const { name, columns } of tables) {
    const { rows } = await sql.query<{ all: string | null }>(
      `select json_agg(kept)::text as all from ${name} kept`,
    )
    texts.push(`delete from ${name};`)
    const { all } = rows[0]!
    if (!all) continue
    texts.push(
      `insert into ${name} (${columns}) overriding system value select ${columns} from json_populate_recordset(null::${name}, $rows$${all}$rows$);`,
    )
  }
  const { rows: sequences } = await sql.query<{ line: string }>(
    `select format('select setval(%L, %s);', format('%I.%I', schemaname, sequencename), last_value) as line
     from pg_sequences where last_value is not null and schemaname = any ($1)`,
    [SCHEMAS],
  )
  return [...texts, ...sequences.map(({ line }) => line)]
}

const backend = await startTestBackend()
await openWithSignUp(backend, 'Opened with the last release')
const empty = await openEmbedded()
const text = [
  PLATFORM,
  ...(await recordSchema(empty)),
  'set session_replication_role = replica;',
  ...(await rowsOf(backend.context.db)),
  'set session_replication_role = origin;',
].join('\n')
await Promise.all([empty.close(), backend.close()])
const packed = brotliCompressSync(text, {
  params: { [constants.BROTLI_PARAM_QUALITY]: 11, [constants.BROTLI_PARAM_LGWIN]: 24 },
})
const file = join(PROJECT_DIR, 'backend/db/lastRelease.sql.br')
writeFileSync(file, packed)
console.info(`${file}: ${Math.round(packed.length / 1000)} kB, of ${Math.round(text.length / 1e6)} MB`)
