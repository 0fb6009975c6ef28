/*
 * Sets the stored data aside while holding the folder's lock, so that the next start makes a fresh
 * database.
 */
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { lockDataFolder, setAside } from './db/folder'
import { FolderInUseError } from './db/lock'
import { DEFAULT_DATA_DIR } from './server'

const dataDir = resolve(process.env.TILLORA_DATA_DIR ?? DEFAULT_DATA_DIR)

function reset(): void {
  if (!existsSync(join(dataDir, 'database'))) {
    console.log(`Nothing is stored in ${dataDir}.`)
    return
  }
  const unlock = lockDataFolder(dataDir)
  console.log(`The data was set aside in ${setAside(dataDir)}. The next start begins with a fresh database.`)
  unlock()
}

try {
  reset()
} catch (error) {
  // A folder in use is an expected case and its message says enough; other errors are printed
  // whole.
  console.error(error instanceof FolderInUseError ? error.message : error)
  process.exitCode = 1
}
