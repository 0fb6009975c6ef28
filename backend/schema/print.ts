import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { openEmbedded } from '../db/embedded'
import { loadSchema } from './load'

/** Prints all that a new hosted project runs, once: the tables, their procedures and the row rules. */
async function print() {
  const db = await openEmbedded()
  try {
    await db.exec(readFileSync(join(import.meta.dirname, '../platform/platform.sql'), 'utf8'))
    const texts: string[] = []
    await loadSchema({
      query: db.query,
      async exec(text) {
        texts.push(text)
        await db.exec(text)
      },
    })
    process.stdout.write(['begin;', ...texts, 'commit;', ''].join('\n'))
  } finally {
    await db.close()
  }
}

await print()
