/*
 * Puts a new role in place of the one a person has. The person is checked first, then the role to
 * be given, and only then does the write run, inside `settle`.
 */
import { z } from 'zod'
import { administeredPerson, mustMayAppoint, settle } from './people/reach'
import { serverFunction } from './runtime/define'

/**
 * 'super_admin' is not among them, so a request for it already fails at the input.
 */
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
    const { sql, input } = call
    await administeredPerson(call, input.userId)
    await mustMayAppoint(call, input.newRole)
    await settle(sql, async () => {
      await sql.query('select internal.keep_a_super_admin($1)', [input.userId])
      await sql.query(
        `insert into user_roles (user_id, role) values ($1, $2)
         on conflict (user_id) do update set role = excluded.role where user_roles.role <> excluded.role`,
        [input.userId, input.newRole],
      )
    })
    // Also the answer when the person had this role before: the upsert then leaves the row
    // untouched.
    return { success: true, message: 'Role updated successfully' }
  },
})
