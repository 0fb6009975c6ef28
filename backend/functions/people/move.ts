import type { FunctionCall } from '../runtime/define'
import { Refusal } from '../runtime/define'
import { invite, NO_MAILBOX } from './hire'
import { type Person, settle } from './reach'

type Call = FunctionCall<unknown>

interface Standing {
  role: string | null
  isBlocked: boolean
  worksElsewhere: boolean
  isThere: boolean
}

/**
 * Has somebody work at a company or one of its branches, and nowhere else. His rights and his code end. Gives the id under
 * which he goes on: who leaves a company stays there as one who was dismissed, for its sales, also those that still wait on a
 * till, name him; at the new one he begins anew, with the same address and password.
 */
export async function moveHere(
  call: Call,
  person: Person,
  companyId: string,
  branchId: string | null,
): Promise<string> {
  const { sql } = call
  const { rows } = await sql.query<Standing>(
    `select role, access.is_blocked(person.id) as "isBlocked",
       coalesce(person.customer_id <> $2, false)
         or exists (select from user_assignments where user_id = $1 and customer_id <> $2) as "worksElsewhere",
       exists (select from user_assignments where user_id = $1 and customer_id = $2 and branch_id is not distinct from $3)
         and (select count(*) from user_assignments where user_id = $1) = 1 as "isThere"
     from profiles as person left join user_roles on user_id = person.id where person.id = $1`,
    [person.id, companyId, branchId],
  )
  const { role, isBlocked, worksElsewhere, isThere } = rows[0]!
  if (role === 'super_admin' || role === 'global_admin') {
    throw new Refusal('Administrators of the platform belong to no client.')
  }
  if (isBlocked) throw new Refusal('This person is blocked. Unblock the account before you move it.')
  // A second press after a lost answer must not take the rights that he was given since.
  if (isThere) return person.id
  if (worksElsewhere) return beginAnew(call, person, companyId, branchId, role)
  await settle(sql, async () => {
    await sql.query('delete from user_permissions where user_id = $1', [person.id])
    await sql.query(
      'insert into user_assignments (user_id, customer_id, branch_id) values ($1, $2, $3) on conflict do nothing',
      [person.id, companyId, branchId],
    )
    await sql.query(
      'delete from user_assignments where user_id = $1 and (customer_id, branch_id) is distinct from ($2::uuid, $3::uuid)',
      [person.id, companyId, branchId],
    )
    await sql.query(
      'update profiles set customer_id = $2, branch_id = $3, waiter_code = null where id = $1',
      [person.id, companyId, branchId],
    )
  })
  return person.id
}

async function beginAnew(
  call: Call,
  person: Person,
  companyId: string,
  branchId: string | null,
  role: string | null,
): Promise<string> {
  const { sql, accounts } = call
  const id = crypto.randomUUID()
  const account = await accounts.find('id', person.id)
  const { rows } = await sql.query<{ profile: Record<string, unknown>; hasSecondFactor: boolean }>(
    `select to_jsonb(profiles) as profile,
       exists (select from user_mfa_settings where user_id = $1 and sms_mfa_enabled) as "hasSecondFactor"
     from profiles where id = $1`,
    [person.id],
  )
  const { profile, hasSecondFactor } = rows[0]!
  const email = account?.email ?? (person.email?.endsWith(NO_MAILBOX) ? `${id}${NO_MAILBOX}` : person.email)
  const moved = {
    ...profile,
    id,
    email,
    customer_id: companyId,
    branch_id: branchId,
    waiter_code: null,
    avatar_url: null,
  }
  await settle(sql, async () => {
    await sql.query('insert into profiles select * from jsonb_populate_record(null::profiles, $1)', [
      JSON.stringify({ ...moved, email: null }),
    ])
    // What he has agreed to he needn't be asked again. A dismissal would take it back.
    await sql.query('update legal_acceptances set user_id = $2 where user_id = $1', [person.id, id])
    await sql.query('select internal.dismiss($1)', [person.id])
    await sql.query('update profiles set email = $2 where id = $1', [id, email])
    if (role) await sql.query('insert into user_roles (user_id, role) values ($1, $2)', [id, role])
    await sql.query('insert into user_assignments (user_id, customer_id, branch_id) values ($1, $2, $3)', [
      id,
      companyId,
      branchId,
    ])
  })
  if (account?.email_confirmed_at) {
    await accounts.create({
      id,
      email: account.email!,
      phone: account.phone ?? undefined,
      password_hash: account.encrypted_password ?? undefined,
      email_confirm: true,
      user_metadata: account.raw_user_meta_data,
    })
  } else if (account?.email) await invite(call, { id, email: account.email, fullName: person.fullName })
  if (hasSecondFactor) {
    await sql.query('insert into user_mfa_settings (user_id, sms_mfa_enabled) values ($1, true)', [id])
  }
  await call.removeFolder('avatars', person.id)
  return id
}
