import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'
import { changeOfGrants } from './grants'
import { administeredPerson, type Grant, mustMayGive } from './reach'

const permissionKey = z.string().regex(/^[a-z0-9_]{1,60}$/)

/** Replaces what somebody may do, at one branch or at all of the company's. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    user_id: z.uuid(),
    /** Null is the company where he works. */
    customer_id: z.uuid().nullish(),
    branch_id: z.uuid().nullish(),
    /** Also keys that the catalogue no longer has: who holds one keeps it. */
    permissions: z.array(permissionKey).max(500),
    /**
     * Which of all rights somebody has changed on the page; the others stay as they are by now. Pages of an earlier release
     * don't say it, and send what they read with the change.
     */
    changed: z.array(permissionKey).max(1000).nullish(),
    apply_to_all_branches: z.boolean(),
  }),
  async run(call) {
    const { sql, input } = call
    const userId = input.user_id
    const branchId = input.apply_to_all_branches ? null : (input.branch_id ?? null)
    // A right without a branch would hold at each of them.
    if (!branchId && !input.apply_to_all_branches) throw new Refusal('Select a branch first')
    const person = await administeredPerson(call, userId)
    const tenantId = input.customer_id ?? person.tenantId
    if (!tenantId) throw new Refusal('This person works for no company. Operators may do everything.')

    const { rows: branches } = await sql.query<{ id: string; isActive: boolean }>(
      `select id, is_active as "isActive" from branches
       where customer_id = $1 and ($2 or customer_id = any (access.tenants()))`,
      [tenantId, call.caller.role === 'service_role'],
    )
    if (branchId && !branches.some(({ id }) => id === branchId)) {
      throw new Refusal('You may not give rights at this branch: it is of another company.')
    }
    const { rows: held } = await sql.query<Grant>(
      `select permission, branch_id as "branchId" from user_permissions
       where user_id = $1 and customer_id = $2 and ($3::text[] is null or permission = any ($3))`,
      [userId, tenantId, input.changed ?? null],
    )
    const wanted = input.permissions.filter((permission) => input.changed?.includes(permission) ?? true)
    const { added, removed } = changeOfGrants(held, wanted, branches, branchId)
    await mustMayGive(call, tenantId, [...added, ...removed])
    await sql.query(
      `delete from user_permissions p
       using jsonb_to_recordset($3) as gone (permission text, "branchId" uuid)
       where p.user_id = $1 and p.customer_id = $2
         and p.permission = gone.permission and p.branch_id is not distinct from gone."branchId"`,
      [userId, tenantId, JSON.stringify(removed)],
    )
    await sql.query(
      `insert into user_permissions (user_id, customer_id, permission, branch_id)
       select $1, $2, permission, "branchId" from jsonb_to_recordset($3) as new (permission text, "branchId" uuid)`,
      [userId, tenantId, JSON.stringify(added)],
    )
    return branchId
      ? { success: true, scope: 'branch' as const, branches: 1 }
      : {
          success: true,
          scope: 'all_branches' as const,
          branches: branches.filter(({ isActive }) => isActive).length,
        }
  },
})
