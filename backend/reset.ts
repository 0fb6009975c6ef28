import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { setAside } from './db/folder'
import { takeLock } from './db/lock'
import { DEFAULT_DATA_DIR } from './server'

const dataDir = resolve(process.env.TILLORA_DATA_DIR ?? DEFAULT_DATA_DIR)
if (existsSync(join(dataDir, 'database'))) {
  const unlock = takeLock(join(dataDir, 'lock'))
  console.log(`The data was set aside in ${setAside(dataDir)}. The next start begins with a fresh database.`)
  unlock()
} else {
  console.log(`Nothing is stored in ${dataDir}.`)
}
