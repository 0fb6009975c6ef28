import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'

export const PROJECT_DIR = join(import.meta.dirname, '../..')

/** What makes the tables, and what fills them; a test beside these files changes neither. */
const SCHEMA_SOURCES = ['backend/platform', 'backend/schema', 'backend/access']
const SEED_SOURCES = ['backend/seed']

function fingerprint(folders: readonly string[]): string {
  const hash = createHash('sha256')
  for (const folder of folders) {
    const path = join(PROJECT_DIR, folder)
    if (!existsSync(path)) continue
    const files = readdirSync(path, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile() && !entry.name.includes('.test.'))
      .map((entry) => join(entry.parentPath, entry.name))
      .sort()
    for (const file of files) hash.update(relative(PROJECT_DIR, file)).update('\0').update(readFileSync(file))
  }
  return hash.digest('hex').slice(0, 16)
}

/** A database made from other schema files than today's can't serve today's code. */
export const schemaFingerprint = () => fingerprint(SCHEMA_SOURCES)

export const templateFingerprint = () => fingerprint([...SCHEMA_SOURCES, ...SEED_SOURCES])
