import { z } from 'zod'
import { hashPassword } from '../../auth/passwords'
import { Refusal, serverFunction } from '../runtime/define'
import { lockNames, newPassword, usernameOf } from './credentials'

/**
 * Lets a manager make a till of the device before him, without the terminal's own password: others sign in with that. The
 * device gets one of its own, which opens the terminal nowhere else and goes when the terminal's is reset.
 */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ terminalId: z.uuid(), deviceId: z.string().min(1).max(200) }),
  async run({ sql, input: { terminalId, deviceId } }) {
    await lockNames(sql)
    const { rows } = await sql.query<{ id: string; terminal_code: string; username: string | null }>(
      `select id, terminal_code, username from terminals
       where id = $1 and is_active and branch_id = any (access.branches('manager'))`,
      [terminalId],
    )
    if (!rows[0]) throw new Refusal('You have no right to open this terminal.')
    const password = newPassword()
    const username = await usernameOf(sql, rows[0])
    await sql.query(
      `insert into internal.device_credentials (terminal_id, device_id, password_hash) values ($1, $2, $3)
       on conflict (terminal_id, device_id) do update set password_hash = excluded.password_hash`,
      [terminalId, deviceId, await hashPassword(password)],
    )
    return { success: true, username, password }
  },
})
