import { inviteAccount } from './auth/emailLinks'
import type { BackendContext } from './context'

interface Operator {
  id: string
  hasComeIn: boolean
  /** By a link that still works. */
  isInvited: boolean
}

/**
 * Who runs the platform. Without him nobody could let anybody in; he gets a mail with the way to his password. Until he has
 * come in, a start with another address invites that one alone, for the first may be mistyped and somebody else's.
 */
export async function inviteFirstOperator(context: BackendContext, email: string): Promise<boolean> {
  return context.db.transaction(async (sql) => {
    await sql.query('lock table user_roles in share row exclusive mode')
    const { rows } = await sql.query<Operator>(
      `select user_id as id, users.id is null or email_confirmed_at is not null as "hasComeIn",
         email = lower($1) and exists (
           select from auth.one_time_tokens as link where link.user_id = users.id and expires_at > now()) as "isInvited"
       from user_roles left join auth.users on users.id = user_id where role = 'super_admin'`,
      [email],
    )
    if (rows.some(({ hasComeIn, isInvited }) => hasComeIn || isInvited)) return false
    for (const { id } of rows) {
      for (const [table, column] of [
        ['user_roles', 'user_id'],
        ['profiles', 'id'],
        ['auth.users', 'id'],
      ]) {
        await sql.query(`delete from ${table} where ${column} = $1`, [id])
      }
    }
    const account = await inviteAccount(context, sql, { email, redirectTo: '/accept-invite' })
    await sql.query(`insert into profiles (id, email, full_name) values ($1, $2, 'Operator')`, [
      account.id,
      account.email,
    ])
    await sql.query(`insert into user_roles (user_id, role) values ($1, 'super_admin')`, [account.id])
    return true
  })
}
