/*
 * Plays a passkey device in memory: one key pair and one id are made per call, and the
 * registration and the signatures handed out both belong to them.
 */
import { createHash, createSign, generateKeyPairSync, randomBytes } from 'node:crypto'

const USER_PRESENT = 0x01
const USER_VERIFIED = 0x04

interface Signing {
  challenge: string
  origin: string
  counter: number
  isVerified?: boolean
}

/** A security key for tests, which signs whatever it is given. */
export function softwareKey(type: 'ec' | 'rsa' = 'ec') {
  const { publicKey, privateKey } =
    type === 'ec'
      ? generateKeyPairSync('ec', { namedCurve: 'P-256' })
      : generateKeyPairSync('rsa', { modulusLength: 2048 })
  const id = randomBytes(32)

  function sign({ challenge, origin, counter, isVerified = true }: Signing) {
    const clientData = Buffer.from(JSON.stringify({ type: 'webauthn.get', challenge, origin }))
    // Byte 0 holds the flags, bytes 1 to 4 the counter. Present and verified give 0x01 | 0x04 = 5;
    // with isVerified false it is 1.
    const head = Buffer.alloc(5)
    head.writeUInt8(USER_PRESENT | (isVerified ? USER_VERIFIED : 0))
    head.writeUInt32BE(counter, 1)
    // The hash of the host name comes first, which makes 32 + 5 = 37 bytes.
    const data = Buffer.concat([createHash('sha256').update(new URL(origin).hostname).digest(), head])
    // Signed are these bytes followed by the hash of the client data, so a change to the challenge
    // or origin breaks the signature too.
    const signature = createSign('sha256')
      .update(data)
      .update(createHash('sha256').update(clientData).digest())
      .sign(privateKey)
    return {
      id: id.toString('base64url'),
      rawId: id.toString('base64url'),
      type: 'public-key' as const,
      response: {
        authenticatorData: data.toString('base64url'),
        clientDataJSON: clientData.toString('base64url'),
        signature: signature.toString('base64url'),
      },
    }
  }

  const registration = {
    credential_id: id.toString('base64url'),
    public_key: publicKey.export({ type: 'spki', format: 'der' }).toString('base64url'),
  }
  return { registration, sign }
}
