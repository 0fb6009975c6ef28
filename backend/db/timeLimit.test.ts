import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Database } from './database'
import { openEmbedded } from './embedded'
import { templateFolder } from './template'

/** Work that waits for nothing, of about as many half seconds. */
const slow = (length: number) =>
  `select count(*) from generate_series(1, ${length}) a, generate_series(1, 4000000) b where (a + b) % 7 = 3`

let folder: string
let db: Database
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'limited-'))
  cpSync(await templateFolder(), folder, { recursive: true })
  db = await openEmbedded(folder, 1)
})
afterAll(async () => {
  await db.close()
  rmSync(folder, { recursive: true })
})

it('ends a statement that takes too long, and serves the next', async () => {
  await db.query('create table notes (text text)')
  const work = db.transaction(async (sql) => {
    await sql.query(`insert into notes values ('undone')`)
    await sql.query(slow(100))
  })
  await expect(work).rejects.toMatchObject({ code: '57014' })
  expect((await db.query('select * from notes')).rows).toEqual([])
})

it('outlives a function that calls itself for ever', async () => {
  await db.exec(
    `create function again(n integer) returns integer language plpgsql as 'begin return again(n + 1); end'`,
  )
  await expect(db.query('select again(0)')).rejects.toMatchObject({ code: '54001' })
  expect((await db.query('select 1 as one')).rows).toEqual([{ one: 1 }])
})

it('leaves many short ones alone, and whatever is given the time that it needs', async () => {
  const until = Date.now() + 3000
  while (Date.now() < until) await db.query('select 1')
  await db.exec(`create table counted as ${slow(8)}`)
  expect((await db.query('select count from counted')).rows).toHaveLength(1)
})
