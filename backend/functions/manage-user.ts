/*
 * Sets the four-digit PIN of a person, either by themselves or by somebody who administers them.
 * `rightsOver` decides first whether the caller may do it and whether the attempt counts as a
 * guess; only then is the profile updated. The database's unique constraint, not a query
 * beforehand, tells whether a PIN is taken.
 */
import { z } from 'zod'
import { isEasyPin } from '../../src/shared/easyPin'
import { isDatabaseError, type Sql } from '../db/database'
import type { Caller } from '../identity'
import { Refusal, serverFunction } from './runtime/define'
import { countGuess } from './sync-terminal-data/staffCode'

export default serverFunction({
  access: 'signed-in',
  input: z.object({
    action: z.literal('set_pin'),
    userId: z.uuid(),
    pin: z
      .string()
      .regex(/^\d{4}$/, 'PIN must be exactly 4 digits')
      .refine((pin) => !isEasyPin(pin), 'This PIN is too easy to guess (e.g. 0000, 1234)'),
  }),
  async run({ sql, input: { userId, pin }, caller, keep }) {
    // Comes before the counting, so a caller without rights is turned away without using up a
    // guess.
    const { mayPass, readsAll } = await rightsOver(sql, userId, caller)
    if (!mayPass) throw new Refusal('You may not set the PIN of this person.')
    // A free number tells as much as one that is in use, and a manager's opens what only he may do.
    if (!readsAll) await countGuess({ sql, keep }, `new PINs by ${caller.userId}`)
    const { affected } = await sql
      .query('update profiles set waiter_code = $2 where id = $1', [userId, pin])
      .catch((error) => {
        // 23505 is the unique violation of Postgres. Any other failure is passed on unchanged, so
        // it is not mistaken for a PIN in use.
        if (!isDatabaseError(error) || error.code !== '23505') throw error
        throw new Refusal(`PIN ${pin} is already in use. Please choose another.`)
      })
    // An update that matches no row is no error in SQL; without this check the caller would be
    // told of a success that changed nothing.
    if (affected === 0) throw new Refusal('This person has no profile yet.')
    return { success: true }
  },
})

interface Rights {
  mayPass: boolean
  /** Whoever administers the whole company sees the PINs anyway, and gives out many in a row. */
  readsAll: boolean
}

async function rightsOver(sql: Sql, userId: string, caller: Caller): Promise<Rights> {
  if (caller.role === 'service_role') return { mayPass: true, readsAll: true }
  // A select without a `from` gives exactly one row, even for a person without a profile. In that
  // case the subquery is null, and `coalesce` turns it into false, so the attempt is counted.
  // People who change their own PIN pass by the first comparison, but are counted too unless they
  // administer the company.
  const { rows } = await sql.query<Rights>(
    `select $1::uuid = $2::uuid or access.administers($1) as "mayPass",
       access.is_operator() or coalesce(
         (select customer_id from profiles where id = $1) = any (access.tenants('admin')), false) as "readsAll"`,
    [userId, caller.userId],
  )
  return rows[0]!
}
