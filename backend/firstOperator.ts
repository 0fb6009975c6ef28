import { inviteAccount } from './auth/emailLinks'
import type { BackendContext } from './context'

/** Who runs the platform. Without him nobody could let anybody in; he gets a mail with the way to his password. */
export async function inviteFirstOperator(context: BackendContext, email: string): Promise<boolean> {
  return context.db.transaction(async (sql) => {
    await sql.query('lock table user_roles in share row exclusive mode')
    const { rows } = await sql.query(`select from user_roles where role = 'super_admin'`)
    if (rows.length > 0) return false
    const { id } = await inviteAccount(context, sql, { email, redirectTo: '/accept-invite' })
    await sql.query(`insert into profiles (id, email, full_name) values ($1, $2, 'Operator')`, [id, email])
    await sql.query(`insert into user_roles (user_id, role) values ($1, 'super_admin')`, [id])
    return true
  })
}
