import type { Sql } from '../db/database'
import { openEmbedded } from '../db/embedded'
import { seedDeployment } from '../seed/platform'
import { recordSchema } from './recordSchema'

/**
 * Prints all that a new hosted project runs, once: the tables, their procedures and the row rules, the help articles, and the
 * plans, without which nobody can sign up.
 */
async function print() {
  const db = await openEmbedded()
  try {
    const texts = await recordSchema(db)
    const exec = async (text: string) => {
      texts.push(text)
      await db.exec(text)
    }
    await seedDeployment({ query: written(exec), exec })
    process.stdout.write(['begin;', ...texts, 'commit;', ''].join('\n'))
  } finally {
    await db.close()
  }
}

/** A text has no parameters: their values, which are rows as JSON, stand in it. */
const written =
  (exec: Sql['exec']): Sql['query'] =>
  async (text, params = []) => {
    await exec(`${text.replace(/\$(\d+)/g, (_, at) => `$rows$${params[Number(at) - 1]}$rows$`)};`)
    return { rows: [], affected: 0 }
  }

await print()
