import { z } from 'zod'
import { isEasyPin } from '../../src/shared/easyPin'
import { isDatabaseError } from '../db/database'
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
    if (caller.role !== 'service_role' && caller.userId !== userId) {
      throw new Refusal('You can only set your own PIN.')
    }
    // "In use" is a colleague's PIN found out, and a manager's opens what only he may do.
    await countGuess({ sql, keep }, userId)
    const { affected } = await sql
      .query('update profiles set waiter_code = $2 where id = $1', [userId, pin])
      .catch((error) => {
        if (!isDatabaseError(error) || error.code !== '23505') throw error
        throw new Refusal(`PIN ${pin} is already in use. Please choose another.`)
      })
    if (affected === 0) throw new Refusal('This person has no profile yet.')
    await sql.query('select internal.forgive_codes($1)', [userId])
    return { success: true }
  },
})
