/*
 * An operator's page starts a pairing and polls it, while the site that receives the code claims
 * it without signing in. The three actions meet in two tables: integration_connections holds the
 * status that the operator sees, and internal.partner_keys holds digests and the sealed secret. A
 * row goes from waiting to paired, and to disconnected once a later claim succeeds. The default
 * export picks the action, and each handler does its work through the sql of its own call.
 */
import { z } from 'zod'
import { PARTNER } from '../../partner/events'
import { seal } from '../../storefront/sealed'
import { digestOf, newSecret } from '../codes/secrets'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'
import { isWithinLimit } from '../runtime/limits'

/** Without those that are taken for each other when somebody types them. */
const LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
const CODE_LENGTH = 12
/**
 * This is also the window in which claims are counted, and the refusal for too many tries spells
 * out half an hour, so that text has to change along with this number.
 */
const CODE_MINUTES = 30

/** Somebody may mistype a code now and then. */
const CLAIMS = { most: 10, minutes: CODE_MINUTES }

/**
 * LETTERS has 32 characters and a byte has 256 values, so the remainder favours none of them: each
 * stands for 8 bytes. Byte 77 gives 77 % 32 = 13, which is P. An alphabet whose length does not
 * divide 256 would make some letters likelier.
 */
const newCode = () =>
  Array.from(
    crypto.getRandomValues(new Uint8Array(CODE_LENGTH)),
    (byte) => LETTERS[byte % LETTERS.length],
  ).join('')

/**
 * Undoes what people do to a code when they copy it: "abcd-efgh jkmn" becomes "ABCDEFGHJKMN", the
 * form whose digest was stored.
 */
const asTyped = (code: string) => code.toUpperCase().replace(/[^A-Z0-9]/g, '')

const input = z.object({
  action: z.enum(['initiate', 'status', 'claim']).optional(),
  connection_id: z.uuid().optional(),
  code: z.string().max(100).optional(),
})
type Call = FunctionCall<z.output<typeof input>>

/**
 * Connects the partner's site. An operator asks for a code (`initiate`) and types it there, the site hands it in for a key of its
 * own (`claim`), and the operator's page waits until it has (`status`).
 */
export default serverFunction({
  access: 'anyone',
  input,
  async run(call) {
    // The body goes first, and the query string lets a plain GET ask for the status.
    const action = call.input.action ?? new URL(call.request.url).searchParams.get('action')
    if (action === 'initiate') return initiate(call)
    if (action === 'status') return statusOf(call)
    if (action === 'claim') return claim(call)
    throw new Refusal('There is no such action.', {}, 400)
  },
})

async function initiate({ sql, caller }: Call) {
  const { rows: found } = await sql.query<{ isOperator: boolean }>(
    'select $1 or access.is_operator() as "isOperator"',
    [caller.role === 'service_role'],
  )
  if (!found[0]!.isOperator) throw new Refusal('You have no right to connect other sites.', {}, 403)
  // A claim sets code_expires_at to null, which this comparison never matches, so paired
  // connections stay and only codes left unclaimed for a day past their end are cleared away.
  await sql.query(
    `delete from integration_connections where id in (
       select connection_id from internal.partner_keys where code_expires_at < now() - interval '1 day')`,
  )
  const code = newCode()
  // One statement writes both rows, so there is no connection without its key row. Only the digest
  // is stored, which makes the reply below the one place where the code can be read.
  const { rows } = await sql.query<{ id: string }>(
    `with connection as (
       insert into integration_connections (partner_system, status) values ($1, 'waiting') returning id)
     insert into internal.partner_keys (connection_id, code_digest, code_expires_at)
     select id, $2, now() + make_interval(mins => $3) from connection returning connection_id as id`,
    [PARTNER, await digestOf(code), CODE_MINUTES],
  )
  return { pairing_code: code, connection_id: rows[0]!.id }
}

async function statusOf({ sql, input }: Call) {
  // After a claim the expiry is null, the comparison is not true, and the stored status is shown.
  // A missing connection_id becomes null, matches no row and ends in the 404.
  const { rows } = await sql.query<{ id: string; status: string; paired_at: string | null }>(
    `select id, paired_at, case when code_expires_at < now() then 'expired' else status end as status
     from integration_connections join internal.partner_keys on connection_id = id where id = $1`,
    [input.connection_id ?? null],
  )
  if (!rows[0]) throw new Refusal('There is no such connection.', {}, 404)
  return rows[0]
}

async function claim({ sql, input, address, keep, setting }: Call) {
  const mayTry = await isWithinLimit(sql, `partner codes from ${address}`, CLAIMS)
  if (!mayTry) throw new Refusal('Too many codes were tried. Please wait half an hour.', {}, 429)
  await keep()
  const [key, secret] = [newSecret(), newSecret()]
  // Finding the code and using it up are one update: it clears code_digest, so a second claim of
  // the same code matches nothing and gets the 403 below.
  const { rows } = await sql.query<{ id: string }>(
    `update internal.partner_keys set code_digest = null, code_expires_at = null, key_digest = $2, sealed = $3
     where code_digest = $1 and code_expires_at > now() returning connection_id as id`,
    [
      await digestOf(asTyped(input.code ?? '')),
      await digestOf(key),
      await seal({ secret }, PARTNER, setting('SEALING_KEY')),
    ],
  )
  if (!rows[0]) throw new Refusal('This code is wrong or has expired.', {}, 403)
  // The site knows only the last key that it was given.
  await sql.query(
    `update integration_connections set is_active = false, status = 'disconnected'
     where partner_system = $1 and is_active`,
    [PARTNER],
  )
  // This has to follow the update above, which switches off whatever is active for the partner.
  // The other way round it would switch off the new connection too.
  await sql.query(
    `update integration_connections set is_active = true, status = 'paired', paired_at = now() where id = $1`,
    [rows[0].id],
  )
  // Key and secret leave in readable form here and nowhere else in this function; the table has a
  // digest of the one and a sealed form of the other.
  return { connection_id: rows[0].id, api_key: key, signing_secret: secret }
}
