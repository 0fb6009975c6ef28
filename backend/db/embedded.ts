import { PGlite, type Transaction, types } from '@electric-sql/pglite'
import type { Database, Result, Sql } from './database'

/** The client library reads these as text and the table dialect builds its JSON in SQL, so nothing may be lost here. */
const AS_TEXT = Object.fromEntries(
  [types.DATE, types.TIME, types.TIMESTAMP, types.TIMESTAMPTZ].map((oid) => [oid, (text: string) => text]),
)
const OPTIONS = {
  parsers: { ...AS_TEXT, [types.NUMERIC]: Number, [types.INT8]: Number },
}

function sqlOf(runner: PGlite | Transaction): Sql {
  return {
    async query<Row>(text: string, params?: readonly unknown[]): Promise<Result<Row>> {
      const result = await runner.query<Row>(text, params ? [...params] : undefined, OPTIONS)
      return { rows: result.rows, affected: result.affectedRows ?? 0 }
    },
    async exec(text) {
      await runner.exec(text)
    },
  }
}

/** Opens the embedded Postgres: in `folder`, or in memory without one; `snapshot` fills a new one. */
export async function openEmbedded(folder?: string, snapshot?: Blob): Promise<Database & { pglite: PGlite }> {
  const pglite = await PGlite.create({ dataDir: folder, loadDataDir: snapshot, relaxedDurability: !folder })
  return {
    pglite,
    ...sqlOf(pglite),
    transaction: (work) => pglite.transaction((transaction) => work(sqlOf(transaction))),
    listen: (channel, onNotice) => pglite.listen(channel, onNotice),
    close: () => pglite.close(),
  }
}
