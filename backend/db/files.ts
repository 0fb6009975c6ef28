import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { join, relative } from 'node:path'
import { DEMO_PASSWORD } from '../seed/password'

export const PROJECT_DIR = join(import.meta.dirname, '../..')

/** What makes the tables, and what fills them; a test beside these files changes neither. */
const SCHEMA_SOURCES = ['backend/platform', 'backend/schema', 'backend/access', 'backend/access.tsv']
const SEED_SOURCES = ['backend/seed']

function filesIn(path: string): string[] {
  if (!existsSync(path)) return []
  if (statSync(path).isFile()) return [path]
  return readdirSync(path, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !/\.test\.|^README/.test(entry.name))
    .map((entry) => join(entry.parentPath, entry.name))
    .sort()
}

function fingerprint(sources: readonly string[], setting = ''): string {
  const hash = createHash('sha256').update(setting)
  for (const file of sources.flatMap((source) => filesIn(join(PROJECT_DIR, source)))) {
    hash.update(relative(PROJECT_DIR, file)).update('\0').update(readFileSync(file))
  }
  return hash.digest('hex').slice(0, 16)
}

/** A database made from other schema files than today's can't serve today's code. */
export const schemaFingerprint = () => fingerprint(SCHEMA_SOURCES)

export const templateFingerprint = () => fingerprint([...SCHEMA_SOURCES, ...SEED_SOURCES], DEMO_PASSWORD)
