import { type FunctionCall, Refusal } from '../runtime/define'
import { aDay, isWithinLimit } from '../runtime/limits'
import { digestOf, newSecret } from './secrets'

/** A company whose owner hasn't confirmed his address by then is given up. */
const LIFE_HOURS = 24

export interface SignedUp {
  id: string
  email: string
  /** The company that he has opened. */
  tenantId: string | null
}

/** One gets lost now and then. More would let a stranger fill somebody's mailbox. */
const MAILS_A_DAY = 5
/** All of an office shares one network address. */
const FROM_ONE_PLACE = 30

/** To be called before anybody is looked up: the refusal must not tell who has signed up. */
export async function mustBeWithinLimits(
  { sql, address }: Pick<FunctionCall<unknown>, 'sql' | 'address'>,
  email: string,
): Promise<void> {
  const mayAsk =
    (await isWithinLimit(sql, `address proofs to ${email}`, aDay(MAILS_A_DAY))) &&
    (await isWithinLimit(sql, `address proofs from ${address}`, aDay(FROM_ONE_PLACE)))
  if (!mayAsk) throw new Refusal('Too many links were sent today. Please try again tomorrow.')
}

/**
 * Mails somebody who has signed up the link that confirms his address, and does nothing else: whoever reads the mail may
 * not be the one who chose the password. It takes the place of the last one.
 */
export async function mailProof(
  { sql, sendEmail, pageUrl }: Pick<FunctionCall<unknown>, 'sql' | 'sendEmail' | 'pageUrl'>,
  { id, email, tenantId }: SignedUp,
): Promise<void> {
  const token = newSecret()
  await sql.query(
    `insert into internal.sign_ups (user_id, customer_id, email, digest, expires_at)
     values ($1, $2, $3, $4, now() + make_interval(hours => $5))
     on conflict (user_id) do update set digest = excluded.digest, expires_at = excluded.expires_at`,
    [id, tenantId, email, await digestOf(token), LIFE_HOURS],
  )
  await sendEmail({
    to: email,
    template: 'address_confirmation',
    subject: 'Confirm your e-mail address for Tillora',
    text: [
      'Welcome to Tillora. Somebody has opened an account with this address.',
      `To confirm that it is yours, open this link within ${LIFE_HOURS} hours, then sign in with your password.\n${pageUrl(`/auth?confirm=${token}`)}`,
      'If it was not you, you need not do anything: without the link nobody can use the account.',
    ].join('\n\n'),
  })
}

/** A second click finds what the first one did: mail filters open links too. */
export async function acceptProof(
  { sql, accounts }: Pick<FunctionCall<unknown>, 'sql' | 'accounts'>,
  token: string,
): Promise<string> {
  const { rows } = await sql.query<{ id: string; email: string }>(
    `update internal.sign_ups set confirmed_at = coalesce(confirmed_at, now())
     where digest = $1 and expires_at > now() returning user_id as id, email`,
    [await digestOf(token)],
  )
  const account = rows[0] && (await accounts.find('id', rows[0].id))
  if (!account || account.email !== rows[0]!.email) {
    throw new Refusal('This link has expired. Sign in with your password to get a new one.')
  }
  await accounts.change(account.id, { email_confirm: true })
  await sql.query('update profiles set email_confirmed = true where id = $1', [account.id])
  return account.email
}
