/*
 * Secrets of other services that have to be used again. The database holds them sealed; the key is a setting of the
 * deployment. What they are for is sealed in: a secret that is opened for anything else stays shut.
 */

const encoder = new TextEncoder()

async function keyOf(sealingKey: string | undefined): Promise<CryptoKey> {
  if (!sealingKey) throw new Error('SEALING_KEY is not set')
  const bytes = await crypto.subtle.digest('SHA-256', encoder.encode(sealingKey))
  return crypto.subtle.importKey('raw', bytes, 'AES-GCM', false, ['encrypt', 'decrypt'])
}

const cipher = (iv: Uint8Array<ArrayBuffer>, purpose: string) => ({
  name: 'AES-GCM',
  iv,
  additionalData: encoder.encode(purpose),
})

const IV_BYTES = 12

export async function seal(secret: object, purpose: string, sealingKey: string | undefined): Promise<string> {
  const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES))
  const plain = encoder.encode(JSON.stringify(secret))
  const sealed = await crypto.subtle.encrypt(cipher(iv, purpose), await keyOf(sealingKey), plain)
  return Buffer.concat([iv, new Uint8Array(sealed)]).toString('base64')
}

/** Fails for another purpose or key. */
export async function unseal<Secret>(
  sealed: string,
  purpose: string,
  sealingKey: string | undefined,
): Promise<Secret> {
  const bytes = new Uint8Array(Buffer.from(sealed, 'base64'))
  const [iv, rest] = [bytes.slice(0, IV_BYTES), bytes.slice(IV_BYTES)]
  const plain = await crypto.subtle.decrypt(cipher(iv, purpose), await keyOf(sealingKey), rest)
  return JSON.parse(new TextDecoder().decode(plain)) as Secret
}
