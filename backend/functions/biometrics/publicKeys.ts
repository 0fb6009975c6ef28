import { isoBase64URL, isoCBOR } from '@simplewebauthn/server/helpers'
import { Refusal } from '../runtime/define'

/** The numbers by which the standard for security keys (COSE) calls the parts of a public key. */
const TYPE = 1
const ALGORITHM = 3
const CURVE = -1

const bytesOf = (text: string | undefined) => isoBase64URL.toBuffer(text ?? '')

/** The table holds plain Base64; browsers write it as it may stand in an address. */
export const asStored = (text: string) => isoBase64URL.fromBuffer(isoBase64URL.toBuffer(text), 'base64')
export const asSent = (text: string) => isoBase64URL.fromBuffer(isoBase64URL.toBuffer(text, 'base64'))

/** The two that browsers are asked for: a P-256 key, or an RSA one of older computers. */
const KINDS = [
  {
    algorithm: { name: 'ECDSA', namedCurve: 'P-256' },
    partsOf: ({ x, y }: JsonWebKey): [number, number | Uint8Array][] => [
      [TYPE, 2],
      [ALGORITHM, -7],
      [CURVE, 1],
      [-2, bytesOf(x)],
      [-3, bytesOf(y)],
    ],
  },
  {
    algorithm: { name: 'RSASSA-PKCS1-v1_5', hash: 'SHA-256' },
    partsOf: ({ n, e }: JsonWebKey): [number, number | Uint8Array][] => [
      [TYPE, 3],
      [ALGORITHM, -257],
      [-1, bytesOf(n)],
      [-2, bytesOf(e)],
    ],
  },
]

/** Browsers hand out a public key as certificates hold it (SPKI); what checks a signature reads it as the key itself writes it. */
export async function keyToCheckBy(publicKey: string): Promise<Uint8Array<ArrayBuffer>> {
  const spki = isoBase64URL.toBuffer(publicKey, 'base64')
  for (const { algorithm, partsOf } of KINDS) {
    const key = await crypto.subtle.importKey('spki', spki, algorithm, true, ['verify']).catch(() => null)
    if (key) return isoCBOR.encode(new Map(partsOf(await crypto.subtle.exportKey('jwk', key))))
  }
  throw new Refusal('This device makes keys of a kind that is not supported.')
}
