import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, startTestBackend } from '../testing'
import type { Sql } from './database'
import { openEmbedded } from './embedded'
import { loadLastRelease, openWithSignUp } from './lastRelease'
import { FIRST_VALUES, renewSchema } from './renew'

const dataDir = mkdtempSync(join(tmpdir(), 'last-release-'))
let before: { name: string; columns: string; rows: string[] }[]
let backend: Backend

/** Lists that each release has as it needs them. */
const SERVERS_OWN = ['deployment', 'buckets', 'security_risks']

/** Each row as the last release had it, by its digest. */
const digests = async (sql: Sql, { name, columns }: { name: string; columns: string }) =>
  (await sql.query<{ digest: string }>(`select md5(row(${columns})::text) as digest from ${name}`)).rows.map(
    ({ digest }) => digest,
  )

beforeAll(async () => {
  const db = await openEmbedded(join(dataDir, 'database'))
  await loadLastRelease(db)
  const { rows } = await db.query<{ name: string; columns: string }>(
    `
    select format('%I.%I', nspname, relname) as name, string_agg(quote_ident(attname), ', ' order by attnum) as columns
    from pg_class c join pg_namespace n on n.oid = relnamespace join pg_attribute on attrelid = c.oid and attnum > 0 and not attisdropped
    where relkind = 'r' and nspname in ('public', 'internal', 'access', 'auth', 'storage') and relname <> all ($2)
      and format('%s.%s.%s', nspname, relname, attname) <> all ($1)
    group by 1`,
    [Object.keys(FIRST_VALUES), SERVERS_OWN],
  )
  before = []
  for (const table of rows) before.push({ ...table, rows: await digests(db, table) })
  await db.close()
  const say = (line: string) => {
    // The reason stands in it: what `renew.ts` has to say about the schema's change.
    if (line.includes('set aside')) throw new Error(line)
  }
  backend = await startTestBackend({ dataDir, say })
})
afterAll(async () => {
  await backend?.close()
  rmSync(dataDir, { recursive: true })
})

// Whoever changes the schema so that this fails, or the start before it, says at the head of `renew.ts` what older rows get, or what
// was given up.
it('takes over every row of the last release', async () => {
  const { db } = backend.context
  expect(before.flatMap(({ rows }) => rows).length).toBeGreaterThan(10_000)
  const missing: string[] = []
  for (const { rows, ...table } of before) {
    const now = new Set(rows.length > 0 ? await digests(db, table) : [])
    const gone = rows.filter((row) => !now.has(row)).length
    if (gone > 0) missing.push(`${gone} of ${table.name}`)
  }
  expect(missing).toEqual([])
})

// What a company gets when it opens (accounts, roles, templates) has grown: those that are open get it by `LATE_GIFTS`.
it('gives companies that are open what new ones get', async () => {
  const { db } = backend.context
  const { rows } = await db.query<{ id: string }>(
    `select id from customers where name = 'Opened with the last release'`,
  )
  const owned = await db.query<{ name: string; column: string }>(`
    select format('%I.%I', nspname, relname) as name, attname as column
    from pg_class c join pg_namespace n on n.oid = relnamespace join pg_attribute on attrelid = c.oid
    where relkind = 'r' and nspname in ('public', 'internal', 'access') and attname in ('customer_id', 'tenant_id', 'branch_id')`)
  const possessions = async (company: string) => {
    const counts: Record<string, number> = {}
    for (const { name, column } of owned.rows) {
      const owners =
        column === 'branch_id' ? '(select id from branches where customer_id = $1)' : '(select $1::uuid)'
      const found = await db.query<{ count: number }>(
        `select count(*) from ${name} where ${column}::text in (select id::text from ${owners} as owner (id))`,
        [company],
      )
      if (found.rows[0]!.count) counts[`${name} by ${column}`] = found.rows[0]!.count
    }
    return counts
  }
  expect(await possessions(rows[0]!.id)).toEqual(
    await possessions(await openWithSignUp(backend, 'Opened today')),
  )
})

it('brings the lists that come with the schema once, however often it renews', async () => {
  const { db } = backend.context
  const countAll = async (sql: Sql) => {
    const counts: Record<string, number> = {}
    for (const { name } of before) {
      const { rows } = await sql.query<{ count: number }>(`select count(*) from ${name}`)
      counts[name] = rows[0]!.count
    }
    return counts
  }
  const once = await countAll(db)
  const undone = new Error('undone')
  const again = db.transaction(async (sql) => {
    await renewSchema(sql)
    expect(await countAll(sql)).toEqual(once)
    throw undone
  })
  await expect(again).rejects.toBe(undone)
})

it('refuses to throw away what a newer release has stored', async () => {
  const { db } = backend.context
  const older = db.transaction(async (sql) => {
    await sql.exec(`alter table products add column shelf text; update products set shelf = 'A4'`)
    await renewSchema(sql)
  })
  await expect(older).rejects.toThrow('no place for public.products.shelf')
  expect((await db.query('select from products limit 1')).rows).toHaveLength(1)
})
