import { z } from 'zod'
import { serverFunction } from '../runtime/define'

/** A local start sends nothing: its outbox stands for the gateway, and the account there begins with this. */
const FIRST_CREDITS = 1_000

export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({}),
  async run({ sql, setting }) {
    const bought = Number(setting('SMS_CREDITS') ?? FIRST_CREDITS)
    const { rows } = await sql.query<{ balance: number }>(
      `select ($1 - count(*))::integer as balance from internal.outbox where kind = 'sms'`,
      [bought],
    )
    return rows[0]!
  },
})
