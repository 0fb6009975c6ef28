// Web standards only: the backend derives the roster's verifiers with it too.

/**
 * A code has four digits, so whoever steals a till finds them all by trying; this makes each try cost some 100 ms on
 * a till's processor, and more would keep a cashier waiting at an offline sign-in.
 */
export const CODE_ITERATIONS = 200_000
const SALT_BYTES = 16
const VERIFIER_BITS = 256

/** What a code is derived with. One for a whole roster, so that a typed code is derived once and not once a person. */
export interface CodeSalt {
  waiter_code_salt: string
  waiter_code_iterations: number
}

export const newCodeSalt = (): CodeSalt => ({
  waiter_code_salt: toHex(crypto.getRandomValues(new Uint8Array(SALT_BYTES))),
  waiter_code_iterations: CODE_ITERATIONS,
})

/** The verifier of a code: what a device may keep in its place. */
export async function deriveStaffCode(code: string, salt: CodeSalt): Promise<string> {
  const key = await crypto.subtle.importKey('raw', new TextEncoder().encode(code), 'PBKDF2', false, [
    'deriveBits',
  ])
  const bits = await crypto.subtle.deriveBits(
    {
      name: 'PBKDF2',
      hash: 'SHA-256',
      salt: fromHex(salt.waiter_code_salt),
      iterations: salt.waiter_code_iterations,
    },
    key,
    VERIFIER_BITS,
  )
  return toHex(new Uint8Array(bits))
}

const toHex = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')

const fromHex = (hex: string) => Uint8Array.from(hex.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16))
