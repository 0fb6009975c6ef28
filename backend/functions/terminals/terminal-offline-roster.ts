import { CODE_ITERATIONS, deriveStaffCode, newCodeSalt } from '../../../src/device/staff/staffCodes'
import type { Sql } from '../../db/database'
import { serverFunction } from '../runtime/define'
import { terminalAuth, trustedTerminal } from '../runtime/terminals'
import { jsonRows } from '../sync-terminal-data/rows'
import type { TillStaff } from '../sync-terminal-data/staff/staffCode'

/**
 * The code itself never comes to a device: it holds the result of PBKDF2 with SHA-256 over the code in UTF-8, 32 bytes
 * in lower-case hex. Colleagues share a salt where they can, so a till that keeps what it derived for each salt derives
 * a typed code once, not once for each.
 */
interface RosterEntry {
  id: string
  full_name: string
  /** 16 bytes in hex. */
  waiter_code_salt: string
  waiter_code_verifier: string
  waiter_code_iterations: number
  phone: string | null
  phone_mfa_verified_at: string | null
  roles: string[]
  /** Those that count at a till. */
  manager_permissions: string[]
}

/** Who may sign in at a branch's tills while they are offline. Their codes stay here. */
export default serverFunction({
  access: 'anyone',
  input: terminalAuth,
  async run({ sql, input }) {
    const { branchId, tenantId } = await trustedTerminal(sql, input)
    await verifyNewCodes(sql, tenantId, branchId)
    const waiters = await jsonRows<RosterEntry>(
      sql,
      `select staff.id, coalesce(full_name, 'Staff') as full_name, salt as waiter_code_salt,
         verifier as waiter_code_verifier, iterations as waiter_code_iterations,
         phone, phone_mfa_verified_at, roles, manager_permissions
       from internal.till_staff($1, $2) as staff
       join internal.waiter_code_verifiers on user_id = staff.id
       order by full_name, staff.id`,
      [tenantId, branchId],
    )
    return { ok: true, waiters }
  },
})

/** Each till asks every few minutes, so a code is derived once and kept until it changes. */
async function verifyNewCodes(sql: Sql, tenantId: string, branchId: string): Promise<void> {
  const { rows: staff } = await sql.query<Pick<TillStaff, 'id' | 'waiter_code'> & { salt: string | null }>(
    `select staff.id, trim(staff.waiter_code) as waiter_code, known.salt
     from internal.till_staff($1, $2) as staff
     left join internal.waiter_code_verifiers known
       on user_id = staff.id and known.waiter_code = trim(staff.waiter_code) and iterations = $3`,
    [tenantId, branchId, CODE_ITERATIONS],
  )
  const fresh = newCodeSalt()
  const salt = {
    ...fresh,
    waiter_code_salt: staff.find((person) => person.salt)?.salt ?? fresh.waiter_code_salt,
  }
  const verifiers = await Promise.all(
    staff
      .filter((person) => !person.salt)
      .map(async ({ id, waiter_code }) => ({
        user_id: id,
        waiter_code,
        salt: salt.waiter_code_salt,
        iterations: salt.waiter_code_iterations,
        verifier: await deriveStaffCode(waiter_code, salt),
      })),
  )
  if (!verifiers.length) return
  await sql.query(
    `insert into internal.waiter_code_verifiers
     select * from jsonb_populate_recordset(null::internal.waiter_code_verifiers, $1)
     on conflict (user_id) do update set
       waiter_code = excluded.waiter_code, salt = excluded.salt,
       iterations = excluded.iterations, verifier = excluded.verifier`,
    [JSON.stringify(verifiers)],
  )
}
