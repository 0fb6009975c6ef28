/*
 * Dismisses a person other than the caller, once administeredPerson has returned him for this
 * call.
 */
import { z } from 'zod'
import { administeredPerson, settle } from './people/reach'
import { Refusal, serverFunction } from './runtime/define'

/** Dismisses somebody. What he has done keeps his name. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ userId: z.uuid() }),
  async run(call) {
    const { sql, caller, input } = call
    if (input.userId === caller.userId) throw new Refusal('You may not delete yourself.')
    // Looked up before the dismissal, because the answer needs the name; a null name becomes "The
    // user".
    const { fullName } = await administeredPerson(call, input.userId)
    await settle(sql, () => sql.query('select internal.dismiss($1)', [input.userId]))
    return { ok: true, message: `${fullName ?? 'The user'} was deleted. Earlier sales keep the name.` }
  },
})
