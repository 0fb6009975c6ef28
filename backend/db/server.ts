import pg from 'pg'
import type { Database, Result, Sql } from './database'
import { STATEMENT_LIMIT_S } from './timeLimit'

const { builtins } = pg.types
const asText = (text: string) => text

/** Value parsers by type and, beside each, the type of its arrays: both drivers must hand out the same values. */
const PARSERS: [type: number, arrayType: number, parse: (text: string) => unknown][] = [
  [builtins.DATE, 1182, asText],
  [builtins.TIME, 1183, asText],
  [builtins.TIMESTAMP, 1115, asText],
  [builtins.TIMESTAMPTZ, 1185, asText],
  [builtins.INTERVAL, 1187, asText],
  [builtins.NUMERIC, 1231, Number],
  [builtins.INT8, 1016, Number],
]

const TEXT_ARRAY = 1009
const textArray: (text: string) => (string | null)[] = pg.types.getTypeParser(TEXT_ARRAY as never)

const types = new pg.TypeOverrides()
for (const [type, arrayType, parse] of PARSERS) {
  types.setTypeParser(type, parse)
  types.setTypeParser(arrayType, (text: string) =>
    textArray(text).map((entry) => (entry === null ? null : parse(entry))),
  )
}

const CHANGES = new Set(['INSERT', 'UPDATE', 'DELETE', 'MERGE'])
const RECONNECT_AFTER_MS = 1000

function sqlOf(runner: pg.Pool | pg.PoolClient): Sql {
  return {
    async query<Row>(text: string, params?: readonly unknown[]): Promise<Result<Row>> {
      const result = await runner.query({ text, values: params ? [...params] : undefined })
      return {
        rows: result.rows as Row[],
        affected: CHANGES.has(result.command) ? (result.rowCount ?? 0) : 0,
      }
    },
    async exec(text) {
      await runner.query(text)
    },
  }
}

/** The same interface on a Postgres server. */
export async function openServer(url: string): Promise<Database> {
  const pool = new pg.Pool({
    connectionString: url,
    types,
    statement_timeout: STATEMENT_LIMIT_S * 1000,
    // Pages ask for a few rows of many. The row rules make such a query look dear, and compiling it takes longer than it.
    options: '-c jit=off',
  })
  // Without a listener, a connection that breaks ends the process: one that is idle, and one whose user is between two queries.
  // The next query of either fails, or takes another connection.
  pool.on('error', (error) => console.warn(`A database connection was lost: ${error.message}`))
  pool.on('connect', (client) => client.on('error', () => {}))
  const notices = noticesOf(url)
  await pool.query('select 1')

  return {
    ...sqlOf(pool),
    async transaction(work) {
      const client = await pool.connect()
      const handed = sqlOf(client)
      let open = true
      let broken: Error | undefined
      // Work that outlives its transaction must not write into the next one of the same connection.
      const whileOpen = <T>(run: () => Promise<T>): Promise<T> =>
        open ? run() : Promise.reject(new Error('The transaction is closed.'))
      try {
        await client.query('begin')
        const result = await work({
          query: (text, params) => whileOpen(() => handed.query(text, params)),
          exec: (text) => whileOpen(() => handed.exec(text)),
        })
        open = false
        const { command } = await client.query('commit')
        // Postgres answers the commit of a transaction whose error was swallowed with a quiet rollback.
        if (command === 'ROLLBACK') {
          throw Object.assign(new Error('Transaction was rolled back instead of committed'), {
            code: '25P02',
          })
        }
        return result
      } catch (error) {
        open = false
        await client.query('rollback').catch((lost: Error) => {
          broken = lost
        })
        throw error
      } finally {
        client.release(broken)
      }
    },
    listen: notices.listen,
    async close() {
      await notices.close()
      await pool.end()
    },
  }
}

/** One connection of its own hears all channels and comes back when it was lost. */
function noticesOf(connectionString: string) {
  const listeners = new Map<string, Set<(payload: string) => void>>()
  let connection: Promise<pg.Client> | undefined
  let closed = false

  async function connect(): Promise<pg.Client> {
    const client = new pg.Client({ connectionString })
    client.on('notification', ({ channel, payload }) => {
      for (const onNotice of listeners.get(channel) ?? []) onNotice(payload ?? '')
    })
    client.on('error', () => {
      connection = undefined
      if (!closed) setTimeout(reconnect, RECONNECT_AFTER_MS)
    })
    await client.connect()
    for (const channel of listeners.keys()) await client.query(`listen ${pg.escapeIdentifier(channel)}`)
    return client
  }

  function reconnect(): void {
    if (closed || connection) return
    connection = connect()
    connection.catch(() => {
      connection = undefined
      setTimeout(reconnect, RECONNECT_AFTER_MS)
    })
  }

  return {
    async listen(channel: string, onNotice: (payload: string) => void) {
      connection ??= connect()
      const client = await connection
      const known = listeners.get(channel) ?? new Set()
      listeners.set(channel, known.add(onNotice))
      if (known.size === 1) await client.query(`listen ${pg.escapeIdentifier(channel)}`)
      return async () => {
        known.delete(onNotice)
        if (known.size > 0 || closed) return
        listeners.delete(channel)
        await (await connection)?.query(`unlisten ${pg.escapeIdentifier(channel)}`)
      }
    },
    async close() {
      closed = true
      await (await connection?.catch(() => undefined))?.end()
    },
  }
}
