import { type FunctionCall, Refusal } from '../runtime/define'
import { ADDRESS_TAKEN } from './reach'

/** As long as the link in an invitation works. */
const HELD_MS = 24 * 60 * 60 * 1000

/**
 * Frees an address for a new account. It belongs to whoever has proved that he reads it. Until then it is held for
 * somebody who was invited, while he may still open his mail, and for nobody who has typed it himself to sign up. Their
 * profiles stay, and who was invited may be so again.
 */
export async function freeAddress(
  { sql, accounts }: Pick<FunctionCall<unknown>, 'sql' | 'accounts'>,
  email: string,
  taken = ADDRESS_TAKEN,
): Promise<void> {
  const account = await accounts.find('email', email)
  if (!account) return
  const { rows: signUps } = await sql.query('select from internal.sign_ups where user_id = $1', [account.id])
  const isHeld = !signUps.length && Date.now() - new Date(account.updated_at).getTime() < HELD_MS
  if (account.email_confirmed_at || isHeld) throw new Refusal(taken, { field: 'email' })
  await accounts.remove(account.id)
  await sql.query('update profiles set email_confirmed = false where id = $1', [account.id])
}
