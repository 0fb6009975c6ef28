import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { openEmbedded } from '../db/embedded'
import { academySql } from '../seed/academy'
import { loadSchema } from './load'

/** Prints all that a new hosted project runs, once: the tables, their procedures, the row rules and the help articles. */
async function print() {
  const db = await openEmbedded()
  try {
    await db.exec(readFileSync(join(import.meta.dirname, '../platform/platform.sql'), 'utf8'))
    const texts: string[] = []
    const exec = async (text: string) => {
      texts.push(text)
      await db.exec(text)
    }
    await loadSchema({ query: db.query, exec })
    await exec(academySql())
    process.stdout.write(['begin;', ...texts, 'commit;', ''].join('\n'))
  } finally {
    await db.close()
  }
}

await print()
