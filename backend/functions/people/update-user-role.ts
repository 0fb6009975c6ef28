/*
 * Gives a person another role and notes whether he now needs an invitation. Both checks on the
 * caller run before the first write. The role is stored first, and the profile is touched only for
 * somebody who moves off the floor with a mailbox but no account.
 */
import { z } from 'zod'
import { serverFunction } from '../runtime/define'
import { FLOOR_STAFF, NO_MAILBOX } from './hire'
import { administeredPerson, mustMayAppoint, settle } from './reach'

const ROLES = [
  'customer_admin',
  'franchisee_admin',
  'regional_manager',
  'brand_manager',
  'finance_manager',
  'hr_admin',
  'hr_manager',
  'branch_manager',
  'branch_user',
  'cashier',
  'waiter',
  'kitchen_user',
  'global_admin',
] as const

export default serverFunction({
  access: 'signed-in',
  input: z.object({ userId: z.uuid(), newRole: z.enum(ROLES) }),
  async run(call) {
    const { sql, input, accounts } = call
    const { id, email } = await administeredPerson(call, input.userId)
    await mustMayAppoint(call, input.newRole)
    // The where clause of the upsert leaves a row alone that has this role already, so saving the
    // same role twice changes nothing.
    await settle(sql, async () => {
      await sql.query('select internal.keep_a_super_admin($1)', [input.userId])
      await sql.query(
        `insert into user_roles (user_id, role) values ($1, $2)
         on conflict (user_id) do update set role = excluded.role where user_roles.role <> excluded.role`,
        [input.userId, input.newRole],
      )
    })
    const message = 'Role updated successfully'
    // A waiter with a real address and no account who becomes branch_manager would count, provided
    // that FLOOR_STAFF lacks the new role.
    const isUninvited =
      !FLOOR_STAFF.includes(input.newRole) &&
      email &&
      !email.endsWith(NO_MAILBOX) &&
      !(await accounts.find('id', id))
    if (!isUninvited) return { success: true, message }
    // Hired for the floor he got no invitation. Those who wait for one can be sent it from the list.
    await sql.query('update profiles set email_confirmed = false where id = $1', [id])
    return { success: true, message: `${message}. Resend the invitation to let them into the back office.` }
  },
})
