import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'

/** Brings the leave of a company's people up to today. A second press adds nothing. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ tenant_id: z.uuid() }),
  async run({ sql, input }): Promise<{ accrued: number }> {
    const { rows } = await sql.query<{ accrued: number }>(
      `select internal.accrue_leave($1) as accrued where $1 = any (access.tenants('manager', '{manage_staff}'))`,
      [input.tenant_id],
    )
    if (!rows[0]) throw new Refusal('You have no right to run the accrual.', {}, 403)
    return rows[0]
  },
})
