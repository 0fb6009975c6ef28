import { z } from 'zod'
import { isE164Phone, normalizePhoneE164 } from '../../../src/shared/phone'
import type { Sql } from '../../db/database'
import type { FunctionCall } from '../runtime/define'
import { Refusal } from '../runtime/define'
import { type Place, placeOf, terminalAuth } from '../runtime/terminals'
import type { TillStaff } from '../sync-terminal-data/staff/staffCode'

/** A texted code lives for ten minutes, and the first one may have gone to a number with a wrong digit. */
const AT_TILL_MINUTES = 20

export const checkPurposeOf = (userId: string) => `phone check at the till of ${userId}`

/** Who is asked about, and the till that asks: on most of them nobody is signed in. */
export const checkRequest = z.object({
  user_id: z.uuid(),
  customer_id: z.string().nullish(),
  branchId: z.uuid().nullish(),
  terminalAuth: terminalAuth.nullish(),
})

/** Remembers who has just signed in at a till with his code. */
export async function noteAtTill(sql: Sql, { terminalId }: Place, userId: string): Promise<void> {
  if (!terminalId) return
  await sql.query(
    `insert into internal.people_at_tills (terminal_id, user_id) values ($1, $2)
     on conflict (terminal_id) do update set user_id = excluded.user_id, entered_at = now()`,
    [terminalId, userId],
  )
}

/**
 * Somebody whose code is taken at that till; strangers get no messages and no number. It is his number, so he must
 * have signed in there a moment ago. Elsewhere he is signed in himself, or whoever administers him is.
 */
export async function staffAtTill(
  call: Pick<FunctionCall<z.infer<typeof checkRequest>>, 'sql' | 'caller' | 'input'>,
): Promise<Pick<TillStaff, 'id' | 'phone'>> {
  const { tenantId, branchId, terminalId } = await placeOf(call, call.input)
  const { rows } = await call.sql.query<Pick<TillStaff, 'id' | 'phone'> & { mayChange: boolean }>(
    `select id, phone, $4 = id or access.administers(id) or exists (
       select from internal.people_at_tills
       where terminal_id = $5 and user_id = staff.id and entered_at > now() - make_interval(mins => $6)
     ) as "mayChange"
     from internal.till_staff($1, $2) as staff where id = $3`,
    [tenantId, branchId, call.input.user_id, call.caller.userId, terminalId, AT_TILL_MINUTES],
  )
  const person = rows[0]
  if (!person) throw new Refusal('This person does not work at this branch.')
  if (!person.mayChange) {
    throw new Refusal(
      terminalId
        ? 'Please go back and enter your PIN again.'
        : 'You may not change the number of somebody else.',
    )
  }
  return person
}

/**
 * The codes for the back office go to the same number: one overheard at the till must not move it. Asked again when a code is
 * entered, for the number may have been set since it was sent.
 */
export async function refuseToMove(
  { accounts }: Pick<FunctionCall<unknown>, 'accounts'>,
  person: Pick<TillStaff, 'id' | 'phone'>,
  phone: string,
): Promise<void> {
  const known = normalizePhoneE164(person.phone)
  if (isE164Phone(known) && known !== phone && (await accounts.find('id', person.id))) {
    throw new Refusal('This number also guards your back-office account. Please change it in your profile.')
  }
}
