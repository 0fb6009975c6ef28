import { hex } from '../codes/secrets'

/** The header of each call between a platform and this server: HMAC-SHA256 over the body's bytes, in hexadecimal. */
export const SIGNATURE = 'x-signature'

const keyOf = (secret: string) =>
  crypto.subtle.importKey('raw', new TextEncoder().encode(secret), { name: 'HMAC', hash: 'SHA-256' }, false, [
    'sign',
    'verify',
  ])

export const signatureOf = async (secret: string, body: string): Promise<string> =>
  hex(await crypto.subtle.sign('HMAC', await keyOf(secret), new TextEncoder().encode(body)))

export async function isSigned({ request, secret }: { request: Request; secret: string }): Promise<boolean> {
  const signature = new Uint8Array(Buffer.from(request.headers.get(SIGNATURE) ?? '', 'hex'))
  return crypto.subtle.verify('HMAC', await keyOf(secret), signature, await request.arrayBuffer())
}
