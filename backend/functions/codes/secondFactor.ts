import { isE164Phone, maskPhone, normalizePhoneE164 } from '../../../src/shared/phone'
import { owesCode } from '../../identity'
import { type FunctionCall, Refusal } from '../runtime/define'

type Call = Pick<FunctionCall<unknown>, 'sql' | 'caller'>

export const purposeOf = (userId: string) => `second factor of ${userId}`

/** The number that the caller's code goes to: a new one that he wants to prove, else that of his profile. */
export async function phoneFor({ sql, caller }: Call, wanted?: string): Promise<string> {
  if (wanted) {
    // Whoever has only the password would have the code sent to himself.
    if (await owesCode(sql, caller)) {
      throw new Refusal('Please enter the code that was sent to your phone first.')
    }
    return wanted
  }
  const { rows } = await sql.query<{ phone: string | null }>('select phone from profiles where id = $1', [
    caller.userId,
  ])
  // The profile form stores it as it was typed.
  const phone = normalizePhoneE164(rows[0]?.phone)
  if (!isE164Phone(phone)) {
    throw new Refusal('Your profile holds no valid mobile number. Ask your administrator to add it.')
  }
  return phone
}

/** The caller has entered a code for this number: all further ones go there. */
export async function keepPhone({ sql, caller }: Call, phone: string): Promise<void> {
  await sql.query('update profiles set phone = $2, phone_mfa_verified_at = now() where id = $1', [
    caller.userId,
    phone,
  ])
}

export async function turnOn({ sql }: Pick<Call, 'sql'>, userId: string): Promise<void> {
  await sql.query(
    `insert into user_mfa_settings (user_id, sms_mfa_enabled, enrolled_at) values ($1, true, now())
     on conflict (user_id) do update set sms_mfa_enabled = true, enrolled_at = excluded.enrolled_at`,
    [userId],
  )
}

/**
 * Tells somebody that the number to which his codes go is about to change: with it and his password anybody gets in. It
 * need not have been an administrator; a page that was left open does it too.
 */
export async function tellOfNewPhone(
  { sql, accounts, sendEmail }: Pick<FunctionCall<unknown>, 'sql' | 'accounts' | 'sendEmail'>,
  userId: string,
  phone: string,
): Promise<void> {
  const { rows } = await sql.query(
    `select from profiles p join user_mfa_settings m on m.user_id = p.id and m.sms_mfa_enabled
     where p.id = $1 and p.phone is distinct from $2`,
    [userId, phone],
  )
  const account = rows.length > 0 && (await accounts.find('id', userId))
  if (!account || account.email === null) return
  await sendEmail({
    to: account.email,
    template: 'security_notice',
    subject: 'Your Tillora sign-in codes go to another number',
    text: [
      `Your mobile number was changed. The codes for your sign-in now go to ${maskPhone(phone)}.`,
      'If you did not ask for this, change your password at once and call your administrator.',
    ].join('\n\n'),
  })
}
