export const hex = (bytes: ArrayBuffer | Uint8Array) => Buffer.from(bytes as Uint8Array).toString('hex')

const SECRET_BYTES = 32

/** For a link or a browser. It is kept nowhere here: store its digest. */
export const newSecret = (): string => hex(crypto.getRandomValues(new Uint8Array(SECRET_BYTES)))

/** Nobody guesses 32 random bytes: unlike a code of six digits they need no slow hash. */
export const digestOf = async (secret: string): Promise<string> =>
  hex(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(secret)))

/** A million codes at some 20 ms each take hours; a texted code lives for minutes. */
const HASH_ROUNDS = 100_000

/** For a code that people type. Without a slow hash, whoever reads the database tries them all. */
export async function slowDigestOf(code: string, salt: string, rounds = HASH_ROUNDS): Promise<string> {
  const encoder = new TextEncoder()
  const key = await crypto.subtle.importKey('raw', encoder.encode(code), 'PBKDF2', false, ['deriveBits'])
  const how = { name: 'PBKDF2', hash: 'SHA-256', salt: encoder.encode(salt), iterations: rounds }
  return hex(await crypto.subtle.deriveBits(how, key, 256))
}

export const newSalt = (): string => hex(crypto.getRandomValues(new Uint8Array(16)))
