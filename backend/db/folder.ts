import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { StartError } from '../startError'
import { buildDatabase, readDeployment, renewDatabase } from './build'
import type { Database } from './database'
import { openEmbedded } from './embedded'
import { schemaFingerprint } from './files'
import { FolderInUseError, processExists, takeLock } from './lock'
import { type Purpose, refuseOther } from './purpose'
import { templateFolder } from './template'

/** The disk or its rights are at fault, not what is stored: setting the folder aside would mend nothing. */
const DISK_ERRORS = new Set(['EACCES', 'EPERM', 'ENOSPC', 'EROFS', 'EMFILE', 'EIO', 'EDQUOT'])

/**
 * Opens the database kept in a data folder, or starts one. What can't serve any more is set aside, never deleted; a business'
 * own stays where it is, and nothing starts beside it. `say` gets the lines that a person should read.
 */
export async function openDataFolder(
  dataDir: string,
  say: (line: string) => void,
  purpose: Purpose = 'demonstration',
): Promise<Database> {
  mkdirSync(dataDir, { recursive: true })
  const unlock = lockDataFolder(dataDir)
  try {
    const db = (await openExisting(dataDir, say, purpose)) ?? (await startFresh(dataDir, purpose))
    return {
      ...db,
      async close() {
        await db.close()
        unlock()
      },
    }
  } catch (error) {
    unlock()
    throw error
  }
}

/** Two processes on one folder destroy it. Gives what lets go of it; throws with words for who starts the second. */
export function lockDataFolder(dataDir: string): () => void {
  const lock = join(dataDir, 'lock')
  try {
    return takeLock(lock)
  } catch (error) {
    if (!(error instanceof FolderInUseError)) throw error
    throw new FolderInUseError(
      `The data folder ${dataDir} can't be opened. ${error.message} Stop that process, or choose another folder with TILLORA_DATA_DIR.`,
    )
  }
}

async function openExisting(
  dataDir: string,
  say: (line: string) => void,
  purpose: Purpose,
): Promise<Database | null> {
  const folder = join(dataDir, 'database')
  if (!existsSync(folder)) return null
  let reason: string
  try {
    // Without this file the database would take the folder for a new one and write over what is left in it.
    readFileSync(join(folder, 'PG_VERSION'))
    const db = await openEmbedded(folder)
    try {
      await renewOlder(db, say, purpose, dataDir)
      return db
    } catch (error) {
      await db.close()
      throw error
    }
  } catch (error) {
    if (error instanceof StartError || DISK_ERRORS.has((error as NodeJS.ErrnoException).code ?? ''))
      throw error
    reason = `The stored data can't serve this release (${(error as Error).message.split('\n')[0]}).`
  }
  if (purpose === 'business') {
    throw new StartError(`${reason} It lies in ${folder}, untouched. Last night's backup can take its place.`)
  }
  say(`${reason} It was set aside in ${setAside(dataDir)}; this start begins with a fresh database.`)
  return null
}

async function renewOlder(
  db: Database,
  say: (line: string) => void,
  purpose: Purpose,
  dataDir: string,
): Promise<void> {
  const made = await readDeployment(db)
  if (!made) throw new Error('it was never finished')
  refuseOther(made.purpose, purpose, `The data folder ${dataDir}`)
  if (made.schema_fingerprint === schemaFingerprint()) return
  await db.transaction((sql) => renewDatabase(sql, made, say))
}

/** Uploaded files belong to the rows that name them, so they move along. */
export function setAside(dataDir: string): string {
  const time = new Date().toISOString().slice(0, 19).replaceAll(':', '-')
  let target = join(dataDir, `set-aside-${time}`)
  for (let n = 2; existsSync(target); n++) target = join(dataDir, `set-aside-${time}-${n}`)
  mkdirSync(target)
  for (const part of ['database', 'files']) {
    if (existsSync(join(dataDir, part))) renameSync(join(dataDir, part), join(target, part))
  }
  return target
}

async function startFresh(dataDir: string, purpose: Purpose): Promise<Database> {
  const folder = join(dataDir, 'database')
  // A start that is interrupted while it copies must not leave half a database under the real name.
  const draft = `${folder}.new`
  rmSync(draft, { recursive: true, force: true })
  if (purpose === 'demonstration') cpSync(await templateFolder(), draft, { recursive: true })
  else await makeEmpty(draft)
  renameSync(draft, folder)
  return openEmbedded(folder)
}

async function makeEmpty(folder: string): Promise<void> {
  const db = await openEmbedded(folder)
  await db.transaction((sql) => buildDatabase(sql, 'business')).finally(() => db.close())
}

const TEMPORARY = 'tillora-'

/** A database of its own for one test file, gone when it is closed. */
export async function openTemporary(): Promise<Database> {
  sweepTemporary()
  const folder = mkdtempSync(join(tmpdir(), `${TEMPORARY}${process.pid}-`))
  cpSync(await templateFolder(), folder, { recursive: true })
  const db = await openEmbedded(folder)
  return {
    ...db,
    async close() {
      await db.close()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

/** A test run that was killed leaves its folders behind, 50 MB each. */
function sweepTemporary(): void {
  for (const name of readdirSync(tmpdir())) {
    const pid = name.startsWith(TEMPORARY) ? Number(name.split('-')[1]) : Number.NaN
    if (Number.isInteger(pid) && !processExists(pid)) {
      rmSync(join(tmpdir(), name), { recursive: true, force: true })
    }
  }
}
