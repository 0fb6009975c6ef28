import { z } from 'zod'
import { isE164Phone, normalizePhoneE164 } from '../../../src/shared/phone'
import { type FunctionCall, Refusal } from '../runtime/define'
import { aDay, isWithinLimit } from '../runtime/limits'
import { freeAddress } from './address'
import { mustMayAppoint, mustMayPlace, settle } from './reach'
import { mustBeFree } from './staffCode'

export const phoneNumber = z
  .string()
  .max(20)
  .transform((text) => normalizePhoneE164(text))
  .refine(
    (phone) => !phone || isE164Phone(phone),
    'Use international format, e.g. +27791234567 or 0791234567',
  )

export const fullName = z.string().trim().min(1, 'Full name is required').max(100)

/** They sign in with a code alone. */
export const FLOOR_STAFF: readonly string[] = ['cashier', 'waiter', 'kitchen_user']

export interface Hired {
  /** Made by the dialog, so that a second press after a lost answer finds the person who is there. */
  id?: string
  fullName: string
  /** Null for whoever has no mailbox and signs in with a code alone. */
  email: string | null
  phone: string | null
  role: string
  tenantId: string | null
  /** Null for the whole company. */
  branchId: string | null
  pin: string | null
  /** Gets an account, and the way into it by e-mail. */
  isInvited: boolean
}

/** Lists know by this ending that somebody has no mailbox. */
export const NO_MAILBOX = '@staff.internal'

/** Takes somebody on, or finds that the same request has done it. */
export async function hire(
  call: Pick<FunctionCall<unknown>, 'sql' | 'caller' | 'accounts' | 'keep'>,
  person: Hired,
): Promise<{ userId: string }> {
  const { sql } = call
  const { tenantId, branchId, role, pin } = person
  await mustMayAppoint(call, role, "You don't have permission to invite this role. ")
  if (tenantId) await mustMayPlace(call, tenantId, [branchId])
  const id = person.id ?? crypto.randomUUID()
  const email = person.email?.trim().toLowerCase() || `${id}${NO_MAILBOX}`
  // The second press may come while the first is still at work.
  await sql.query('select pg_advisory_xact_lock(hashtextextended($1, 0))', [id])
  if (person.id && (await isHired(call, { ...person, id, email }))) return { userId: id }

  if (person.isInvited) await freeAddress(call, email)
  if (pin) await mustBeFree(call, { pin, userId: null, tenantId })
  await settle(sql, async () => {
    await sql.query(
      `insert into profiles (id, customer_id, branch_id, email, email_confirmed, full_name, phone, waiter_code)
       values ($1, $2, $3, $4, $5, $6, $7, $8)`,
      [id, tenantId, branchId, email, !person.isInvited, person.fullName, person.phone || null, pin],
    )
    await sql.query('insert into user_roles (user_id, role) values ($1, $2)', [id, role])
    if (tenantId) {
      await sql.query('insert into user_assignments (user_id, customer_id, branch_id) values ($1, $2, $3)', [
        id,
        tenantId,
        branchId,
      ])
    }
  })
  if (person.isInvited) await invite(call, { id, email, fullName: person.fullName })
  return { userId: id }
}

/** One gets lost now and then. More would let an administrator fill a stranger's mailbox. */
const INVITATIONS_A_DAY = 5

export async function invite(
  { sql, accounts }: Pick<FunctionCall<unknown>, 'sql' | 'accounts'>,
  { id, email, fullName }: { id: string; email: string; fullName: string | null },
): Promise<void> {
  if (!(await isWithinLimit(sql, `invitations to ${email}`, aDay(INVITATIONS_A_DAY)))) {
    throw new Refusal(`${email} was invited several times today. Please try again tomorrow.`)
  }
  await accounts.invite({ id, email, data: { full_name: fullName ?? '' }, redirectTo: '/accept-invite' })
}

/** The same id with other entries is no repeat: to call that done would lose what was changed in between. */
async function isHired(
  { sql }: Pick<FunctionCall<unknown>, 'sql'>,
  { id, email, fullName, role, tenantId, branchId, pin }: Hired & { id: string },
): Promise<boolean> {
  const { rows } = await sql.query<{ same: boolean }>(
    `select (email, full_name, role, p.waiter_code, a.customer_id, a.branch_id)
         is not distinct from ($2::text, $3::text, $4::text, $5::text, $6::uuid, $7::uuid) as same
     from profiles p left join user_roles r on r.user_id = p.id left join user_assignments a on a.user_id = p.id
     where p.id = $1`,
    [id, email, fullName, role, pin, tenantId, branchId],
  )
  if (rows.length > 0 && !rows.some(({ same }) => same)) {
    throw new Refusal('This person was added already, with other details. Change them in the list of users.')
  }
  return rows.length > 0
}
