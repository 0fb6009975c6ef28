/*
 * Carries out what an operator may do to somebody's access: mail a new password, block, unblock,
 * move, delete for good, clear away an orphan. The schemas tell the requests apart by `action`,
 * and their parsed output is what the functions take. An act makes its checks first, throws a
 * `Refusal` before it changes anything, then does the work, notes it in `audit_logs` and returns a
 * sentence for the screen. The acts don't ask who is calling: `mustBeOperator` has to run before
 * them. The log is also read back, because its `moved_to` entries link the ids a person has had.
 */
import { z } from 'zod'
import type { FunctionCall } from '../runtime/define'
import { Refusal } from '../runtime/define'
import { isOrphan } from './directory'
import { moveHere } from './move'
import { administeredPerson, findAdministered, type Person, settle } from './reach'

/** What the operator does with somebody's way in, whatever his company. Each act is written down, also one that changes nothing. */

const userId = z.uuid()

export const resetPassword = z.object({ action: z.literal('reset_password'), userId })
/**
 * A reason of blanks alone is refused, but the text is kept as typed: `trim` serves the test only.
 */
export const blockUser = z.object({
  action: z.literal('block_user'),
  userId,
  reason: z
    .string()
    .max(1000)
    .refine((text) => text.trim(), 'Please give a reason'),
})
export const unblockUser = z.object({ action: z.literal('unblock_user'), userId })
export const reassignUser = z.object({
  action: z.literal('reassign_user'),
  userId,
  newCustomerId: z.uuid(),
  newBranchId: z.uuid().nullish(),
})
export const hardDeleteUser = z.object({ action: z.literal('hard_delete_user'), userId })
export const deleteOrphan = z.object({
  action: z.literal('delete_orphan'),
  userId,
  orphanType: z.enum(['auth', 'profile']),
})

type Call = FunctionCall<unknown>

/**
 * The query carries no user id, so the database has to know the caller from the session. The
 * service role passes without being asked.
 */
export async function mustBeOperator({ sql, caller }: Call): Promise<void> {
  if (caller.role === 'service_role') return
  const { rows } = await sql.query<{ is: boolean }>('select access.is_operator() as is')
  if (!rows[0]!.is) throw new Refusal('Only administrators of the platform may do this.')
}

/** Written here and not by a trigger: most of these acts are no row of the application's own. */
export async function noteAct(
  { sql }: Call,
  action: string,
  userId: string,
  details: object = {},
): Promise<void> {
  // `followMoves`, `deleteForGood` and `readAuditLog` look for 'user_directory' in `table_name`;
  // another word here would hide new entries from them.
  await sql.query(
    `insert into audit_logs (action_type, table_name, record_id, user_id, new_data)
     values ($1, 'user_directory', $2, access.author(), $3)`,
    [action, userId, JSON.stringify(details)],
  )
}

const nameOf = ({ fullName, email }: Person) => fullName || email || 'The user'

function mustBeSomebodyElse({ caller }: Call, userId: string, what: string): void {
  if (caller.userId === userId) throw new Refusal(`You may not ${what} yourself.`)
}

export async function mailNewPassword(call: Call, { userId }: z.output<typeof resetPassword>) {
  const person = await administeredPerson(call, userId)
  const account = await call.accounts.find('id', userId)
  // Floor staff have a profile but no account, so there is no password to reset.
  if (!account) throw new Refusal(`${nameOf(person)} signs in with a code, and has no password.`)
  if (!account.email_confirmed_at) {
    throw new Refusal('This address isn’t verified yet. Verify it first, or resend the invitation.')
  }
  // A ban counts only while its end lies ahead: one that ended five minutes ago lets the mail go
  // out.
  if (account.banned_until && new Date(account.banned_until) > new Date()) {
    throw new Refusal(
      `${nameOf(person)} is blocked, and no link would let them in. Unblock the account first.`,
    )
  }
  // Noted after the mail call, so a failed sending leaves no entry that claims a reset.
  await call.accounts.mailNewPassword(account)
  await noteAct(call, 'reset_password', userId)
  return `Password reset email sent to ${account.email}`
}

export async function block(call: Call, { userId, reason }: z.output<typeof blockUser>) {
  mustBeSomebodyElse(call, userId, 'block')
  const person = await administeredPerson(call, userId)
  await settle(call.sql, () => call.sql.query('select internal.block($1)', [userId]))
  await noteAct(call, 'block_user', userId, { reason })
  return `${nameOf(person)} is blocked`
}

export async function unblock(call: Call, { userId }: z.output<typeof unblockUser>) {
  const person = await administeredPerson(call, userId)
  await call.sql.query('select internal.unblock($1)', [userId])
  await noteAct(call, 'unblock_user', userId)
  return `${nameOf(person)} may sign in again`
}

/** He is dismissed, and nothing is left by which he could be known or reached. What the law has kept names "Deleted person". */
export async function deleteForGood(call: Call, { userId }: z.output<typeof hardDeleteUser>) {
  const { sql } = call
  mustBeSomebodyElse(call, userId, 'delete')
  const person = await administeredPerson(call, userId)
  // The order matters: the mail log is matched by the address in the profile, which the second
  // statement empties. That statement also follows `moved_to` backwards: with A moved to B and B
  // to C, deleting C finds B, then A, and renames all three. `union` drops ids already found, so
  // the search ends even on a ring.
  await settle(sql, async () => {
    await sql.query(
      `update email_audit_log as mail set recipient_email = null
       from profiles where profiles.id = $1 and mail.recipient_email = lower(profiles.email)`,
      [userId],
    )
    // First of all: what is written down of a dismissal names him. At clients whom he has left he had another id.
    await sql.query(
      `with recursive himself (id) as (
         select $1::text
         union
         select record_id from audit_logs join himself on new_data ->> 'moved_to' = himself.id
         where table_name = 'user_directory')
       update profiles set full_name = 'Deleted person', email = null where id in (select id::uuid from himself)`,
      [userId],
    )
    // Only the present id is dismissed; the earlier ones were just stripped of name and address
    // above.
    await sql.query('select internal.dismiss($1)', [userId])
  })
  await noteAct(call, 'hard_delete_user', userId)
  await call.removeFolder('avatars', userId)
  // `person` was read before the deletion, so the sentence can still name him.
  return `${nameOf(person)} was deleted for good`
}

export async function reassign(call: Call, input: z.output<typeof reassignUser>) {
  const { sql } = call
  mustBeSomebodyElse(call, input.userId, 'move')
  const userId = await followMoves(call, input.userId)
  const person = await administeredPerson(call, userId)
  // No row means refusal. Without a branch the join finds none and the company stands alone; a
  // branch that is inactive or belongs to another company fails the last condition. `hasCode` is
  // read before the move, since the closing sentence speaks of the code he had until then.
  const { rows } = await sql.query<{ company: string; branch: string | null; hasCode: boolean }>(
    `select customers.name as company, branches.name as branch,
       exists (select from profiles where id = $3 and waiter_code <> '') as "hasCode"
     from customers left join branches on branches.customer_id = customers.id and branches.id = $2 and branches.is_active
     where customers.id = $1 and customers.is_active and ($2 is null or branches.id is not null)`,
    [input.newCustomerId, input.newBranchId ?? null, userId],
  )
  const [place] = rows
  if (!place) throw new Refusal('This client or branch isn’t active any more. Choose again.')
  const to = place.branch ? `${place.company}, ${place.branch}` : place.company
  const movedTo = await moveHere(call, person, input.newCustomerId, input.newBranchId ?? null)
  // `moved_to` is written only when the move gave him another id. An entry pointing to its own id
  // would send `followMoves` round without end.
  await noteAct(call, 'reassign_user', userId, { to, ...(movedTo !== userId && { moved_to: movedTo }) })
  return `${nameOf(person)} now works for ${to}.${place.hasCode ? ' The PIN has ended: assign a new one in Users.' : ''}`
}

/** Somebody else may have moved him a moment ago, or the last answer was lost. */
async function followMoves(call: Call, userId: string): Promise<string> {
  // Waits for who is at it.
  await findAdministered(call, userId)
  const { rows } = await call.sql.query<{ movedTo: string }>(
    `select new_data ->> 'moved_to' as "movedTo" from audit_logs
     where record_id = $1 and table_name = 'user_directory' and new_data ? 'moved_to'`,
    [userId],
  )
  // Goes on until an id has no `moved_to`: with A moved to B and B to C, a request for A ends at
  // C.
  return rows[0] ? followMoves(call, rows[0].movedTo) : userId
}

export async function removeOrphan(call: Call, { userId, orphanType }: z.output<typeof deleteOrphan>) {
  mustBeSomebodyElse(call, userId, 'delete')
  // Asked again because the list on the screen may be old. An account younger than a day isn't
  // counted as an orphan, so it is refused here too.
  if (!(await isOrphan(call.sql, userId, orphanType))) {
    throw new Refusal('This is no orphan any more. Look at the list again.')
  }
  // An orphaned account has no profile to check or dismiss; it is removed at the sign-in service
  // alone.
  if (orphanType === 'auth') await call.accounts.remove(userId)
  else {
    await administeredPerson(call, userId)
    await settle(call.sql, () => call.sql.query('select internal.dismiss($1)', [userId]))
  }
  await noteAct(call, 'delete_orphan', userId, { type: orphanType })
  return 'Orphan deleted'
}
