import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { openSchema } from '../schema/openSchema'
import { describeSchema } from './describe'

const FILE = join(import.meta.dirname, '../../src/core/database.types.ts')

/** Writes the types of the running schema; with --check it only says whether the file still tells the truth. */
async function write() {
  const db = await openSchema()
  const types = await describeSchema(db).finally(() => db.close())
  if (!process.argv.includes('--check')) return writeFileSync(FILE, types)
  if (existsSync(FILE) && readFileSync(FILE, 'utf8') === types) return
  console.error('src/core/database.types.ts is older than the schema: run "npm run backend:types".')
  process.exitCode = 1
}

await write()
