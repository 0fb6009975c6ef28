/*
 * Answers the requests about existing people through one endpoint, told apart by `action`. Setting
 * a code, changing a profile and verifying an address check the caller's reach over that person
 * themselves; all other actions pass `mustBeOperator` first. Reads then return rows and the
 * operator's acts a sentence, while the first three answer with bare success.
 */
import { z } from 'zod'
import { tellOfNewPhone } from '../codes/secondFactor'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'
import { allUsers, auditLog, type DirectoryReply, findOrphans, readAuditLog, readUsers } from './directory'
import {
  block,
  blockUser,
  deleteForGood,
  deleteOrphan,
  hardDeleteUser,
  mailNewPassword,
  mustBeOperator,
  noteAct,
  reassign,
  reassignUser,
  removeOrphan,
  resetPassword,
  unblock,
  unblockUser,
} from './directoryActions'
import { fullName, phoneNumber } from './hire'
import { administeredPerson, settle } from './reach'
import { mustBeFree, ownStaffCode } from './staffCode'

const text = (longest: number) => z.string().trim().max(longest).nullish()

const setPin = z.object({ action: z.literal('set_pin'), userId: z.uuid(), pin: ownStaffCode })

/**
 * Null or an empty text clears an optional field, whereas a missing key leaves it alone.
 * `full_name` can't be cleared, as its schema wants at least one character.
 */
const updateProfile = z.object({
  action: z.literal('update_profile'),
  userId: z.uuid(),
  /** What is left out stays as it is. */
  updates: z.object({
    full_name: fullName.optional(),
    phone: phoneNumber.optional(),
    address_line_1: text(255),
    address_line_2: text(255),
    city: text(100),
    province: text(100),
    postal_code: text(20),
    country: text(100),
    emergency_contact_name: text(100),
    emergency_contact_phone: phoneNumber.nullish(),
    emergency_contact_relationship: text(50),
  }),
})

const verifyEmail = z.object({ action: z.literal('verify_email'), userId: z.uuid() })

export default serverFunction({
  access: 'signed-in',
  input: z.union([
    setPin,
    updateProfile,
    verifyEmail,
    allUsers,
    auditLog,
    z.object({ action: z.literal('detect_orphans') }),
    resetPassword,
    blockUser,
    unblockUser,
    reassignUser,
    hardDeleteUser,
    deleteOrphan,
  ]),
  async run(call): Promise<{ success: true } & DirectoryReply> {
    const { input } = call
    if (input.action === 'set_pin') await givePin(call, input)
    else if (input.action === 'update_profile') await changeProfile(call, input)
    else if (input.action === 'verify_email') await confirmAddress(call, input.userId)
    else {
      // The one gate for everything in `runForOperator`: neither the reads nor the acts behind it
      // repeat this check.
      await mustBeOperator(call)
      return { success: true, ...(await runForOperator(call, input)) }
    }
    return { success: true }
  },
})

/** Reads answer rows, everything else a sentence. */
async function runForOperator(call: Call, input: OperatorInput): Promise<DirectoryReply> {
  const { sql } = call
  // The cases cover all of `OperatorInput`. Under strict null checks an action added there without
  // a case fails to compile, because the function could end without a reply.
  switch (input.action) {
    case 'get_all_users':
      return readUsers(sql, input)
    case 'get_audit_log':
      return readAuditLog(sql, input)
    case 'detect_orphans':
      return findOrphans(sql)
    case 'reset_password':
      return { message: await mailNewPassword(call, input) }
    case 'block_user':
      return { message: await block(call, input) }
    case 'unblock_user':
      return { message: await unblock(call, input) }
    case 'reassign_user':
      return { message: await reassign(call, input) }
    case 'hard_delete_user':
      return { message: await deleteForGood(call, input) }
    case 'delete_orphan':
      return { message: await removeOrphan(call, input) }
  }
}

type OperatorInput =
  | z.output<typeof allUsers>
  | z.output<typeof auditLog>
  | { action: 'detect_orphans' }
  | z.output<typeof resetPassword>
  | z.output<typeof blockUser>
  | z.output<typeof unblockUser>
  | z.output<typeof reassignUser>
  | z.output<typeof hardDeleteUser>
  | z.output<typeof deleteOrphan>

type Call = FunctionCall<unknown>

/**
 * One's own id passes without a question to the database.
 */
async function mustBeOwnOrAdministered(call: Call, userId: string): Promise<void> {
  if (userId !== call.caller.userId) await administeredPerson(call, userId)
}

async function givePin(call: Call, { userId, pin }: z.output<typeof setPin>): Promise<void> {
  const { sql } = call
  await mustBeOwnOrAdministered(call, userId)
  // The company comes from the profile and not from the request, so the code is compared where the
  // person really belongs.
  const { rows } = await sql.query<{ tenantId: string | null }>(
    'select customer_id as "tenantId" from profiles where id = $1',
    [userId],
  )
  if (!rows[0]) throw new Refusal('This person has no profile yet.')
  await mustBeFree(call, { pin, userId, tenantId: rows[0].tenantId })
  await settle(sql, () => sql.query('update profiles set waiter_code = $2 where id = $1', [userId, pin]))
}

async function changeProfile(call: Call, { userId, updates }: z.output<typeof updateProfile>): Promise<void> {
  await mustBeOwnOrAdministered(call, userId)
  const given = Object.entries(updates).filter(([, value]) => value !== undefined)
  // Empty text becomes null: `{ city: '', country: 'X' }` is saved as city null and country X, and
  // a field left undefined was dropped a line earlier.
  const changes = Object.fromEntries(given.map(([column, value]) => [column, value || null]))
  // The names of the columns are those of the schema above.
  const columns = Object.keys(changes)
  // With no columns the statement below would have an empty `set` list and fail.
  if (!columns.length) return
  // Only a new number set by somebody else is told of; clearing it or changing one's own is not.
  if (changes.phone && userId !== call.caller.userId) await tellOfNewPhone(call, userId, changes.phone)
  // Column names are put into the statement as text, so they must come from the schema, whose
  // `z.object` drops unknown keys. The values travel as one JSON parameter, and
  // `jsonb_populate_record` gives them the types of the columns.
  await settle(call.sql, () =>
    call.sql.query(
      `update profiles set ${columns.map((column) => `${column} = given.${column}`).join(', ')}
       from jsonb_populate_record(null::profiles, $2) as given where profiles.id = $1`,
      [userId, JSON.stringify(changes)],
    ),
  )
}

async function confirmAddress(call: Call, userId: string): Promise<void> {
  const { accounts, sql, caller } = call
  if (userId === caller.userId) throw new Refusal('You may not verify your own address.')
  await administeredPerson(call, userId)
  // The list then shows him as verified. That the address is his only he proves, or the operator has made sure of it:
  // else a company could keep that of a stranger for ever.
  const { rows } = await sql.query<{ isSure: boolean }>('select access.is_operator() as "isSure"')
  // Without an account there is nothing to confirm at the sign-in service, and the flag in the
  // profile has to do.
  if (rows[0]!.isSure && (await accounts.find('id', userId))) {
    await accounts.change(userId, { email_confirm: true })
  }
  if (rows[0]!.isSure) await noteAct(call, 'verify_email', userId)
  // Written for every caller who gets this far. The operator's directory reads this flag only for
  // people without an account; for the others it goes by the account's own confirmation.
  await sql.query('update profiles set email_confirmed = true where id = $1', [userId])
}
