/*
 * Writes rows around a call of keep, sends an SMS, and then succeeds or fails as the PIN says.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from '../functions/runtime/define'

let deadlocks = 0

/** Counts each attempt, then fails half-way through its work in the way that the PIN names. */
export default serverFunction({
  access: 'anyone',
  input: z.object({ pin: z.string() }),
  async run({ sql, input, keep, sendSms }) {
    await sql.query(`insert into trials (what) values ('counted')`)
    await keep()
    await sql.query(`insert into trials (what) select 'half done' where $1 <> ''`, [input.pin])
    await sendSms({ to: '+27820000000', text: 'Your code is 123456' })
    // The caught error lets the run go on, so "sql refused" fails here and is still refused below.
    const failed = input.pin.includes('sql') && (await sql.query('select 1 / 0').catch(() => true))
    // The count lives in the module, outside the database: the first two runs raise the error, the
    // third passes.
    if (input.pin === 'deadlocks' && deadlocks++ < 2)
      await sql.query(`do $$ begin raise 'busy' using errcode = 'deadlock_detected'; end $$`)
    if (input.pin === 'crash') throw new Error('secret detail')
    if (input.pin === 'wrong' || input.pin === 'sql refused')
      throw new Refusal('Wrong PIN', { attempts_left: 2 })
    return { ok: true, failed }
  },
})
