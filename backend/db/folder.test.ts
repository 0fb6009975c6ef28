import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import type { Database } from './database'
import { openDataFolder } from './folder'

let dataDir: string
let said: string[]
beforeEach(() => {
  dataDir = mkdtempSync(join(tmpdir(), 'data-folder-'))
  said = []
})
afterEach(() => rmSync(dataDir, { recursive: true, force: true }))

const open = () => openDataFolder(dataDir, (line) => said.push(line))

async function using<T>(work: (db: Database) => Promise<T>): Promise<T> {
  const db = await open()
  try {
    return await work(db)
  } finally {
    await db.close()
  }
}

const storeNote = (db: Database) => db.exec(`create table notes as select 'kept' as text`)
const hasNote = async (db: Database) =>
  (await db.query(`select to_regclass('notes') as found`)).rows[0]!.found !== null
const setAside = () => readdirSync(dataDir).filter((name) => name.startsWith('set-aside'))

describe('a data folder', () => {
  it('keeps what was stored', async () => {
    await using(storeNote)
    expect(await using(hasNote)).toBe(true)
    expect(said).toEqual([])
  })

  it('is refused while another process uses it', async () => {
    await using(async () => {
      await expect(open()).rejects.toThrow(`in use by process ${process.pid}`)
    })
    // The lock of a process that lives (here the one that started the tests) holds; that of a dead one doesn't.
    const lockOf = (pid: number) =>
      writeFileSync(join(dataDir, 'lock'), JSON.stringify({ pid, since: Date.now() }))
    lockOf(process.ppid)
    await expect(open()).rejects.toThrow(`in use by process ${process.ppid}`)
    lockOf(2 ** 22 + 1)
    await using(async () => {})
  })

  it('is refused where a business wants to begin', async () => {
    await using(storeNote)
    await expect(openDataFolder(dataDir, () => {}, 'business')).rejects.toThrow('everybody knows')
    expect(await using(hasNote)).toBe(true)
  })

  it('is set aside, not deleted, when this release has no place for what is stored', async () => {
    await using(async (db) => {
      await storeNote(db)
      await db.exec(`update internal.deployment set schema_fingerprint = 'of last month'`)
    })
    expect(await using(hasNote)).toBe(false)
    const [folder] = setAside()
    expect(said.at(-1)).toContain('no place for public.notes')
    expect(said.at(-1)).toContain(join(dataDir, folder!))
  })

  it('of a business begins empty, and is never set aside', async () => {
    const openShop = () => openDataFolder(dataDir, (line) => said.push(line), 'business')
    const db = await openShop()
    expect((await db.query('select from customers')).rows).toEqual([])
    await db.close()
    rmSync(join(dataDir, 'database/PG_VERSION'))
    await expect(openShop()).rejects.toThrow('untouched')
    expect(setAside()).toEqual([])
    expect(said).toEqual([])
  })

  it.each([
    ['its control file is damaged', 'global/pg_control'],
    ['its version is missing', 'PG_VERSION'],
  ])('is set aside when %s', async (_, file) => {
    await using(storeNote)
    const broken = join(dataDir, 'database', file)
    if (file === 'PG_VERSION') rmSync(broken)
    else writeFileSync(broken, 'damaged')
    expect(await using(hasNote)).toBe(false)
    expect(said).toEqual([expect.stringContaining("can't serve")])
    const [folder] = setAside()
    expect(readFileSync(join(dataDir, folder!, 'database/postgresql.conf')).length).toBeGreaterThan(0)
  })
})
