import { cpSync, existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { numberSales } from '../seed/sales'
import { SEAL_REGISTERS, shiftTimes } from '../seed/shift'
import { buildDatabase, readDeployment, today } from './build'
import { openEmbedded } from './embedded'
import { PROJECT_DIR, templateFingerprint } from './files'
import { FolderInUseError, takeLock } from './lock'

const CACHE_DIR = join(PROJECT_DIR, '.cache')
const PREFIX = 'database-'

/** A test run on another state of the files may still copy from its template; each takes some 50 MB. */
const KEEP_OTHERS_MS = 3_600_000

/**
 * The folder of a ready database with the demonstration company, its times around today. Making one takes
 * several seconds, copying it a tenth of one, so it is made once for each state of the files. Several
 * processes may ask at once: one makes it, the others wait.
 */
export async function templateFolder(): Promise<string> {
  const state = PREFIX + templateFingerprint()
  const template = join(CACHE_DIR, `${state}-${today()}`)
  mkdirSync(CACHE_DIR, { recursive: true })
  while (!existsSync(template)) {
    const unlock = lockOrNull()
    if (!unlock) {
      await sleep(50)
      continue
    }
    try {
      if (!existsSync(template)) await makeTemplate(template, state)
    } finally {
      unlock()
    }
  }
  return template
}

function lockOrNull(): (() => void) | null {
  try {
    return takeLock(join(CACHE_DIR, 'lock'))
  } catch (error) {
    if (error instanceof FolderInUseError) return null
    throw error
  }
}

async function makeTemplate(template: string, state: string): Promise<void> {
  const draft = join(CACHE_DIR, 'draft')
  rmSync(draft, { recursive: true, force: true })
  const others = readdirSync(CACHE_DIR).filter((name) => name.startsWith(PREFIX))
  const earlier = others.find((name) => name.startsWith(state))
  if (earlier) cpSync(join(CACHE_DIR, earlier), draft, { recursive: true })

  const db = await openEmbedded(draft)
  try {
    await db.transaction(async (sql) => {
      if (!earlier) return buildDatabase(sql)
      const { seeded_on } = (await readDeployment(sql))!
      await shiftTimes(sql, (Date.parse(today()) - Date.parse(seeded_on)) / 86_400_000)
      await sql.exec(SEAL_REGISTERS)
      await numberSales(sql)
    })
    // Copies start faster from a database that has nothing left to write.
    await db.exec('vacuum analyze')
    await db.exec('checkpoint')
  } finally {
    await db.close()
  }
  renameSync(draft, template)

  // By the clock of the disk: a test may have set its own to another year, and would take the template from under all others.
  const now = statSync(template).mtimeMs
  for (const name of others) {
    const folder = join(CACHE_DIR, name)
    if (now - statSync(folder).mtimeMs > KEEP_OTHERS_MS) rmSync(folder, { recursive: true, force: true })
  }
}
