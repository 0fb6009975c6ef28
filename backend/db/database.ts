/** What a statement needs to run: the whole database, or one open transaction of it. */
export interface Sql {
  /** A statement that takes longer than `STATEMENT_LIMIT_S` is cancelled, with code 57014. */
  query<Row = Record<string, unknown>>(text: string, params?: readonly unknown[]): Promise<Result<Row>>
  /** Several statements without parameters, such as a schema file. */
  exec(text: string): Promise<void>
}

export interface Result<Row> {
  rows: Row[]
  /** Rows that an insert, update or delete touched. */
  affected: number
}

export interface Database extends Sql {
  /**
   * Commits when `work` returns and rolls back when it throws. The embedded database holds one
   * connection: inside `work` only the handed transaction may be used, a query beside it waits for ever.
   */
  transaction<T>(work: (sql: Sql) => Promise<T>): Promise<T>
  /** Calls back for each `pg_notify` on the channel; the returned function stops it. */
  listen(channel: string, onNotice: (payload: string) => void): Promise<() => Promise<void>>
  close(): Promise<void>
}

/** The error that both drivers throw, with Postgres' own code and texts. */
export interface DatabaseError extends Error {
  code: string
  detail?: string
  hint?: string
  constraint?: string
}

export function isDatabaseError(error: unknown): error is DatabaseError {
  return error instanceof Error && typeof (error as DatabaseError).code === 'string'
}
