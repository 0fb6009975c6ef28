import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'
import { keepRun } from './keepRun'
import { play } from './play'

/**
 * Lets the robot look over the whole database and, where it may, trade in a company of its own. Its requests reach the
 * backend like everybody's, so all that comes before the transaction begins.
 */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({ scopes: z.array(z.literal('all')), mode: z.literal('full_test') }),
  ask: play,
  async run({ sql, answer }) {
    const played = answer as Awaited<ReturnType<typeof play>>
    if (played === 'busy') {
      throw new Refusal('The robot is trading already. That takes three minutes at most.')
    }
    return keepRun(sql, played)
  },
})
