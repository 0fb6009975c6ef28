import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto'

/** N, r, p: 32 MB and about a fifth of a second for each guess. */
const COST = [32_768, 8, 3] as const
const MEMORY_LIMIT = 64 * 1024 * 1024
const KEY_BYTES = 32

function derive(password: string, salt: Buffer, [N, r, p]: readonly number[]): Promise<Buffer> {
  const options: ScryptOptions = { N, r, p, maxmem: MEMORY_LIMIT }
  return new Promise((resolve, reject) =>
    scrypt(password.normalize('NFC'), salt, KEY_BYTES, options, (error, key) =>
      error ? reject(error) : resolve(key),
    ),
  )
}

/** The text holds its own parameters, so that a later release can raise them. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  const key = await derive(password, salt, COST)
  return ['scrypt', ...COST, salt.toString('base64url'), key.toString('base64url')].join('$')
}

let hashOfNobody: Promise<string> | undefined

/** Takes as long for an account that doesn't exist, which would else show who has one. */
export async function passwordMatches(password: string, hash: string | null): Promise<boolean> {
  hashOfNobody ??= hashPassword(randomBytes(16).toString('hex'))
  const [, N, r, p, salt, key] = (hash ?? (await hashOfNobody)).split('$')
  const expected = Buffer.from(key ?? '', 'base64url')
  const given = await derive(password, Buffer.from(salt ?? '', 'base64url'), [
    Number(N),
    Number(r),
    Number(p),
  ])
  return given.length === expected.length && timingSafeEqual(given, expected) && hash !== null
}
