import type { Sql } from '../../db/database'

/** Until the end of the transaction the books name this person for what is done, and procedures ask for his rights. */
export async function signIn(sql: Sql, { id }: { id: string }): Promise<void> {
  await sql.query(`select set_config('request.jwt.claims', $1, true)`, [
    JSON.stringify({ sub: id, role: 'authenticated' }),
  ])
}
