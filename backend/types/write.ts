import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { openSchema } from '../schema/openSchema'
import { describeSchema } from './describe'
import { listActions, listFunctions } from './lists'

const ROOT = join(import.meta.dirname, '../..')

async function databaseTypes(): Promise<string> {
  const db = await openSchema()
  return describeSchema(db).finally(() => db.close())
}

/** A list that two people have added to was joined line by line: its order says nothing. */
const contentOf = (name: string, text: string) =>
  name.endsWith('.list.ts') ? text.split('\n').sort().join('\n') : text

/** Writes what the compiler must know of schema and functions; with --check it only says what is out of date. */
async function write() {
  const files = {
    'backend/functions/functions.list.ts': listFunctions(),
    'backend/functions/sync-terminal-data/actions.list.ts': listActions(
      'sync-terminal-data',
      'terminalAction',
    ),
    'backend/functions/app-operations/actions.list.ts': listActions('app-operations', 'centreAction'),
    'src/core/database.types.ts': await databaseTypes(),
  }
  for (const [name, text] of Object.entries(files)) {
    const file = join(ROOT, name)
    if (existsSync(file) && contentOf(name, readFileSync(file, 'utf8')) === contentOf(name, text)) continue
    if (!process.argv.includes('--check')) writeFileSync(file, text)
    else {
      console.error(`${name} is out of date: run "npm run backend:types".`)
      process.exitCode = 1
    }
  }
}

await write()
