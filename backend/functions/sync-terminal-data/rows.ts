import type { Sql } from '../../db/database'

/** The rows in the form in which the table queries send them, so that a till stores the same from both. */
export async function jsonRows<Row>(sql: Sql, query: string, params: readonly unknown[]): Promise<Row[]> {
  const { rows } = await sql.query<{ rows: Row[] }>(
    `select coalesce(json_agg(found), '[]') as rows from (${query}) as found`,
    params,
  )
  return rows[0]!.rows
}
