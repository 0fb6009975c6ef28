/*
 * Adds a till or kiosk to an active branch that the caller administers, and answers with the code,
 * user name and password to enter on it.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'
import { administeredBranch, giveCredentials, lockNames } from './credentials'

export default serverFunction({
  access: 'signed-in',
  input: z.object({ branchId: z.uuid(), kind: z.enum(['pos', 'kiosk']).default('pos') }),
  async run(call) {
    const { sql, input } = call
    const branch = await administeredBranch(call, input.branchId)
    if (!branch.is_active) throw new Refusal('This branch is switched off. Switch it on first.')
    await lockNames(sql)
    // The sum is made before the text is joined: after T1 and T3 comes T4, and a branch without
    // any starts at T1. The lock keeps two calls from getting the same number.
    const { rows } = await sql.query<{ id: string; terminal_code: string; username: null }>(
      `insert into terminals (branch_id, kind, terminal_code)
       select $1, $2, $3 || '-T' || 1 + coalesce(max(substring(terminal_code from '-T(\\d{1,6})$')::integer), 0)
       from terminals where branch_id = $1
       returning id, terminal_code, username`,
      [input.branchId, input.kind, branch.code],
    )
    return { success: true, terminal: { ...(await giveCredentials(sql, rows[0]!)), kind: input.kind } }
  },
})
