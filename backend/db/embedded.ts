import { AsyncLocalStorage } from 'node:async_hooks'
import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import type { PGlite, Transaction } from '@electric-sql/pglite'
import type { Database, Result, Sql } from './database'
import { STATEMENT_LIMIT_S, type TimeLimit, timeLimit } from './timeLimit'

// An import would pass through the TypeScript loader, which takes half a second to rewrite this package.
const { PGlite: Embedded, types }: typeof import('@electric-sql/pglite') = createRequire(import.meta.url)(
  '@electric-sql/pglite',
)

/** The client library reads these as text and the table dialect builds its JSON in SQL, so nothing may be lost here. */
const AS_TEXT = Object.fromEntries(
  [types.DATE, types.TIME, types.TIMESTAMP, types.TIMESTAMPTZ].map((oid) => [oid, (text: string) => text]),
)
const PARSERS = { ...AS_TEXT, [types.NUMERIC]: Number, [types.INT8]: Number }

/** Clearing the default of 128 MB takes four fifths of the start; the files are in the system's cache anyway. */
const MEMORY = ['-c', 'shared_buffers=16MB']

/** A new release makes its schema beside the old one, and holds each table and index of both. */
const LOCKS = ['-c', 'max_locks_per_transaction=512']

/** The stack ends long before the default of 2 MB, and with it the whole database. So a function that calls itself for ever fails alone. */
const STACK = ['-c', 'max_stack_depth=300kB']

/** A failed statement's error names its values, and errors are written to the log: people's codes would stand there. */
function withoutValues(error: unknown): never {
  delete (error as { params?: unknown }).params
  throw error
}

function sqlOf(runner: PGlite | Transaction, limit: TimeLimit | undefined): Sql {
  return {
    async query<Row>(text: string, params?: readonly unknown[]): Promise<Result<Row>> {
      const work = () => runner.query<Row>(text, params ? [...params] : undefined).catch(withoutValues)
      const result = await (limit ? limit.watch(work) : work())
      return { rows: result.rows, affected: result.affectedRows ?? 0 }
    },
    async exec(text) {
      const work = () => runner.exec(text)
      await (limit ? limit.withoutLimit(work) : work())
    },
  }
}

/**
 * Opens the embedded Postgres: in `folder`, or in memory without one. Time is limited only in a database that has been
 * made before, as every one is that serves requests.
 */
export async function openEmbedded(folder?: string, limitSeconds = STATEMENT_LIMIT_S): Promise<Database> {
  const limit = folder && existsSync(join(folder, 'PG_VERSION')) ? timeLimit(limitSeconds) : undefined
  const pglite = await Embedded.create({
    dataDir: folder,
    relaxedDurability: !folder,
    parsers: PARSERS,
    startParams: [...Embedded.defaultStartParams, ...MEMORY, ...STACK, ...LOCKS],
    ...limit?.options,
  })
  limit?.start()
  const whole = sqlOf(pglite, limit)
  const openTransaction = new AsyncLocalStorage<{ open: boolean }>()

  /** A query beside the own transaction would wait for its end, which waits for the query: the whole server stands. */
  function refuseInsideTransaction(): void {
    if (openTransaction.getStore()?.open) {
      throw new Error('Inside a transaction only the handed transaction may be used.')
    }
  }

  return {
    async query(text, params) {
      refuseInsideTransaction()
      return whole.query(text, params)
    },
    async exec(text) {
      refuseInsideTransaction()
      await whole.exec(text)
    },
    async transaction(work) {
      refuseInsideTransaction()
      const state = { open: true }
      try {
        return await pglite.transaction((transaction) =>
          openTransaction.run(state, () => work(sqlOf(transaction, limit))),
        )
      } finally {
        state.open = false
      }
    },
    // A notice arrives in the course of whatever runs just then; what it sets off is no part of that.
    listen: (channel, onNotice) =>
      pglite.listen(channel, (payload) => openTransaction.exit(() => onNotice(payload))),
    async close() {
      await pglite.close()
      await limit?.stop()
    },
  }
}
