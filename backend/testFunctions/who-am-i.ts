/*
 * Returns the user id that the database sees, along with the path given to run.
 */
import { z } from 'zod'
import { serverFunction } from '../functions/runtime/define'

export default serverFunction({
  access: 'signed-in',
  input: z.object({}),
  async run({ sql, path }) {
    return (await sql.query(`select auth.uid() as id, $1 as path`, [path])).rows[0]!
  },
})
