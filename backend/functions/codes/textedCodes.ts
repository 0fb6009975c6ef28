import type { Sql } from '../../db/database'
import { type FunctionCall, Refusal } from '../runtime/define'
import { newSalt, slowDigestOf } from './secrets'

const LIFE_MINUTES = 10
const TRIES = 5
/** With five tries for each code, a thief of the password has 100 guesses a day at a million codes. */
const CODES_A_DAY = 20
/** A message costs money, and a phone that buzzes without end is a weapon. */
const CODES_IN_A_ROW = 5
const ROW_MINUTES = 15
/** Whoever has the phone enters some of them. */
const UNUSED_TO_ONE_PHONE = 20
function newCode(): string {
  // The largest multiple of a million that fits: beyond it some codes would come up more often.
  const limit = 4_294_000_000
  let number: number
  do number = crypto.getRandomValues(new Uint32Array(1))[0]!
  while (number >= limit)
  return String(number % 1_000_000).padStart(6, '0')
}

/** The latest code of a purpose, while its phone, its life and its tries allow it to be accepted. */
const GOOD_CODE = `id = (select max(id) from internal.texted_codes where purpose = $1)
  and phone = $2 and used_at is null and expires_at > now()`

export async function hasGoodCode(sql: Sql, purpose: string, phone: string): Promise<boolean> {
  const { rows } = await sql.query(`select from internal.texted_codes where ${GOOD_CODE} and attempts < $3`, [
    purpose,
    phone,
    TRIES,
  ])
  return rows.length > 0
}

/** Sends a new code to a phone; it takes the place of the last one for the same purpose. */
export async function textCode(
  { sql, sendSms }: Pick<FunctionCall<unknown>, 'sql' | 'sendSms'>,
  purpose: string,
  phone: string,
  companyId?: string,
): Promise<void> {
  await refuseTooMany(sql, purpose)
  const code = newCode()
  const salt = newSalt()
  await sql.query(
    `insert into internal.texted_codes (purpose, phone, salt, digest, expires_at)
     values ($1, $2, $3, $4, now() + make_interval(mins => $5))`,
    [purpose, phone, salt, await slowDigestOf(code, salt), LIFE_MINUTES],
  )
  await sendSms({
    to: phone,
    companyId,
    text: `${code} is your Tillora code. It works for ${LIFE_MINUTES} minutes. Never give it to anybody, not even to us.`,
  })
}

async function refuseTooMany(sql: Sql, purpose: string): Promise<void> {
  await sql.query('select pg_advisory_xact_lock(hashtext($1))', [purpose])
  await sql.query(`delete from internal.texted_codes where created_at < now() - interval '1 day'`)
  const { rows } = await sql.query<{ today: number; lately: number; minutes: number }>(
    `select count(*)::int as today, count(*) filter (where in_a_row)::int as lately,
       ceil(extract(epoch from min(created_at) filter (where in_a_row) + $2::interval - now()) / 60)::int as minutes
     from internal.texted_codes,
       -- Whoever enters them has the phone: a second device in the same quarter of an hour needs another.
       lateral (select created_at > now() - $2::interval and used_at is null as in_a_row) as recent
     where purpose = $1`,
    [purpose, `${ROW_MINUTES} minutes`],
  )
  const { today, lately, minutes } = rows[0]!
  if (today >= CODES_A_DAY) throw new Refusal('Too many codes were sent today. Please try again tomorrow.')
  if (lately >= CODES_IN_A_ROW) {
    const wait = minutes === 1 ? '1 minute' : `${minutes} minutes`
    throw new Refusal(`Too many codes were sent. Please try again in ${wait}.`)
  }
}

/** To be called for a number that nobody has proved: it may be a stranger's, and all of a company could name it. */
export async function refuseTooManyTo(sql: Sql, phone: string): Promise<void> {
  await sql.query('select pg_advisory_xact_lock(hashtext($1))', [`codes to ${phone}`])
  const { rows } = await sql.query<{ unused: number }>(
    `select count(*)::int as unused from internal.texted_codes
     where phone = $1 and used_at is null and created_at > now() - interval '1 day'`,
    [phone],
  )
  if (rows[0]!.unused >= UNUSED_TO_ONE_PHONE) {
    throw new Refusal('Too many codes were sent to this number today. Please try again tomorrow.')
  }
}

/** Accepts the latest code once, or refuses with a text that says what to do. */
export async function acceptCode(
  { sql, keep }: Pick<FunctionCall<unknown>, 'sql' | 'keep'>,
  purpose: string,
  phone: string,
  code: string,
): Promise<void> {
  // Counted before it is compared, and also when it is refused.
  const { rows } = await sql.query<{ id: number; salt: string; digest: string; attempts: number }>(
    `update internal.texted_codes set attempts = attempts + 1
     where ${GOOD_CODE}
     returning id, salt, digest, attempts`,
    [purpose, phone],
  )
  await keep()
  const sent = rows[0]
  if (!sent) throw new Refusal('This code has expired. Please ask for a new one.')
  if (sent.attempts > TRIES) throw new Refusal('Too many wrong codes. Please ask for a new one.')
  if ((await slowDigestOf(code, sent.salt)) !== sent.digest) {
    throw new Refusal('This code is not right. Please check it and try again.')
  }
  await sql.query('update internal.texted_codes set used_at = now() where id = $1', [sent.id])
}
