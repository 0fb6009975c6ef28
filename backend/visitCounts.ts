import type { Database } from './db/database'

/** Counts the windows that the operator's page doesn't count while it is open. */
export async function countLongWindows(db: Database): Promise<void> {
  for (const days of [30, 90]) {
    await db.transaction(async (sql) => {
      // Millions of visits take longer than a request may.
      await sql.exec('set local statement_timeout = 0')
      await sql.exec(`select internal.note_visits(${days})`)
    })
  }
}
