import { verifyAuthenticationResponse } from '@simplewebauthn/server'
import { decodeClientDataJSON, isoBase64URL } from '@simplewebauthn/server/helpers'
import { z } from 'zod'
import { newSecret } from '../codes/secrets'
import { type FunctionCall, Refusal } from '../runtime/define'
import { isWithinLimit } from '../runtime/limits'
import { asSent, keyToCheckBy } from './publicKeys'

/** The browser asks its owner for a minute; the way there and back may be slow. */
const CHALLENGE_MINUTES = 5
/** All of an office shares one network address. */
const FROM_ONE_PLACE = { most: 100, minutes: 15 }

/** The same for who isn't here at all: it must not tell who is. */
const NO_PASSKEY =
  'There is no passkey for this address. Sign in with your password, then enrol this device in your settings.'
const NOT_ACCEPTED = 'This passkey was not accepted. Please try again, or use your password.'

const text = z.string().max(4000)

/** What a browser answers, as its own JSON form has it. */
export const assertion = z.object({
  id: text,
  rawId: text,
  type: z.literal('public-key'),
  response: z.object({
    authenticatorData: text,
    clientDataJSON: text,
    signature: text,
    userHandle: text.optional(),
  }),
})

type Assertion = z.output<typeof assertion>
type Call = Pick<FunctionCall<unknown>, 'sql' | 'accounts' | 'address' | 'keep' | 'setting' | 'pageUrl'>

interface Passkey {
  id: string
  credential_id: string
  public_key: string
  counter: number
}

const readPasskeys = async ({ sql, accounts }: Call, email: string) => {
  const account = await accounts.find('email', email)
  const { rows } = await sql.query<Passkey>(
    `select id, credential_id, public_key, counter::float as counter from webauthn_credentials
     where user_id = $1 order by created_at desc for update`,
    [account?.id],
  )
  return { userId: account?.id, passkeys: rows }
}

/** What the person's device has to sign, and with which of his keys. */
export async function challengeFor(call: Call, email: string) {
  const { sql, address } = call
  if (!(await isWithinLimit(sql, `passkey challenges from ${address}`, FROM_ONE_PLACE))) {
    throw new Refusal('Too many attempts. Please wait a quarter of an hour, or use your password.')
  }
  await call.keep()
  const { passkeys } = await readPasskeys(call, email)
  if (!passkeys.length) throw new Refusal(NO_PASSKEY)
  await sql.query('delete from internal.passkey_challenges where expires_at < now()')
  const challenge = isoBase64URL.fromBuffer(Uint8Array.from(Buffer.from(newSecret(), 'hex')))
  await sql.query(
    `insert into internal.passkey_challenges (challenge, email, expires_at)
     values ($1, $2, now() + make_interval(mins => $3))`,
    [challenge, email, CHALLENGE_MINUTES],
  )
  return { challenge, credential_ids: passkeys.map(({ credential_id }) => asSent(credential_id)) }
}

/** Whose passkey has signed the challenge that was made for his address. */
export async function ownerOfPasskey(call: Call, email: string, signed: Assertion): Promise<string> {
  const challenge = challengeIn(signed)
  const { rows } = await call.sql.query(
    'delete from internal.passkey_challenges where challenge = $1 and email = $2 and expires_at > now() returning challenge',
    [challenge, email],
  )
  // Used up, whatever comes of it.
  await call.keep()
  if (!challenge || !rows.length) throw new Refusal('This sign-in took too long. Please try again.')
  const { userId, passkeys } = await readPasskeys(call, email)
  const passkey = passkeys.find(({ credential_id }) => asSent(credential_id) === signed.id)
  if (!userId || !passkey) throw new Refusal(NOT_ACCEPTED)
  const counter = await counterOf(call, signed, challenge, passkey)
  await call.sql.query('update webauthn_credentials set counter = $2, last_used_at = now() where id = $1', [
    passkey.id,
    counter,
  ])
  return userId
}

function challengeIn({ response }: Assertion): string | null {
  try {
    return z.base64url().parse(decodeClientDataJSON(response.clientDataJSON).challenge)
  } catch {
    return null
  }
}

/** How often the key has signed, by its own count: one that has signed less often than before is a copy. */
async function counterOf(
  call: Call,
  signed: Assertion,
  challenge: string,
  passkey: Passkey,
): Promise<number> {
  const origins = passkeyOrigins(call)
  const credential = {
    id: signed.id,
    publicKey: await keyToCheckBy(passkey.public_key),
    counter: passkey.counter,
  }
  const { verified, authenticationInfo } = await verifyAuthenticationResponse({
    response: { ...signed, clientExtensionResults: {} },
    expectedChallenge: challenge,
    expectedOrigin: origins,
    expectedRPID: origins.map((origin) => new URL(origin).hostname),
    credential,
    requireUserVerification: true,
  }).catch((error: Error) => {
    // An address that is missing in the settings would else look like a fault of everybody's devices.
    console.warn(`A passkey was refused: ${error.message}`)
    throw new Refusal(NOT_ACCEPTED)
  })
  if (!verified) throw new Refusal(NOT_ACCEPTED)
  return authenticationInfo.newCounter
}

/** The addresses at which the application's pages are opened, such as "https://tillora.example, https://www.tillora.example". */
function passkeyOrigins({ setting, pageUrl }: Call): string[] {
  const listed = (setting('PASSKEY_ORIGINS') ?? '').split(/[\s,]+/).filter(Boolean)
  return (listed.length ? listed : [pageUrl('/')]).map((address) => new URL(address).origin)
}
