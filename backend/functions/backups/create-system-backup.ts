import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'

interface Ordered {
  dispatched: number
  breakdown: { global: number; customers: number; branches: number; terminals: number }
}

/** Long enough for a sentence, and short enough for a list. */
const LONGEST_NAME = 120

/** Orders a backup of all that the caller administers, a file for each place. The timed job "backups" makes them. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ backupName: z.string().trim().max(LONGEST_NAME).optional() }),
  async run({ sql, caller, input }): Promise<Ordered> {
    const { rows: waiting } = await sql.query(
      'select from internal.backup_readings where ordered_by = $1 limit 1',
      [caller.userId],
    )
    if (waiting.length > 0) {
      throw new Refusal('Your last backup is still being made. Wait until its files are in the list.')
    }
    const { rows } = await sql.query<Ordered['breakdown']>('select * from internal.order_backups($1, $2)', [
      caller.role === 'service_role',
      input.backupName || null,
    ])
    const breakdown = rows[0]!
    const dispatched = Object.values(breakdown).reduce((sum, count) => sum + count, 0)
    if (dispatched === 0) throw new Refusal('You have no right to make backups.')
    return { dispatched, breakdown }
  },
})
