import { isDatabaseError, type Sql } from '../../db/database'
import { Refusal } from '../runtime/define'
import { refusalOf } from '../runtime/refusalOf'

const NOT_PERMITTED = '42501'

/** The one value that a procedure answers. What its rules refuse is told to whoever asked. */
export async function answerOf<Reply>(sql: Sql, query: string, params: readonly unknown[]): Promise<Reply> {
  try {
    const { rows } = await sql.query<{ reply: Reply }>(query, params)
    return rows[0]!.reply
  } catch (error) {
    if (isDatabaseError(error) && error.code === NOT_PERMITTED) {
      throw new Refusal('You have no right to pay these people.', {}, 403)
    }
    throw refusalOf(error)
  }
}
