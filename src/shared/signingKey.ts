/*
 * RSA keys as people keep them, in PEM texts, for the browser and the server alike.
 */

const ALGORITHM = { name: 'RSASSA-PKCS1-v1_5', hash: 'SHA-512' }

/** One element of DER, the binary form in which keys and certificates are written. */
export function der(tag: number, ...content: (readonly number[] | Uint8Array)[]): Uint8Array<ArrayBuffer> {
  const length = content.reduce((sum, part) => sum + part.length, 0)
  const digits: number[] = []
  for (let rest = length; rest > 0; rest >>= 8) digits.unshift(rest & 0xff)
  const header = length < 0x80 ? [tag, length] : [tag, 0x80 | digits.length, ...digits]
  const element = new Uint8Array(header.length + length)
  element.set(header)
  let at = header.length
  for (const part of content) {
    element.set(part, at)
    at += part.length
  }
  return element
}

const VERSION_0 = [0x02, 0x01, 0x00]
const RSA_ENCRYPTION = [0x30, 0x0d, 6, 9, 0x2a, 0x86, 0x48, 0x86, 0xf7, 0x0d, 1, 1, 1, 5, 0]

export const isPrivateKeyText = (text: string): boolean => /-----BEGIN (RSA )?PRIVATE KEY-----/.test(text)

/** The key can sign and nothing else: not even this page can read it again. Throws for a text that is no key. */
export async function importSigningKey(pem: string): Promise<CryptoKey> {
  const content = atob(pem.replace(/-----(BEGIN|END) [A-Z ]+-----/g, '').replace(/\s/g, ''))
  const bytes = Uint8Array.from(content, (character) => character.charCodeAt(0))
  const key = pem.includes('BEGIN RSA PRIVATE KEY')
    ? der(0x30, VERSION_0, RSA_ENCRYPTION, der(0x04, bytes))
    : bytes
  return crypto.subtle.importKey('pkcs8', key, ALGORITHM, false, ['sign'])
}

/** The signature in base64. */
export async function signText(key: CryptoKey, text: string): Promise<string> {
  const signature = await crypto.subtle.sign(ALGORITHM, key, new TextEncoder().encode(text))
  return btoa(String.fromCharCode(...new Uint8Array(signature)))
}
