import { sha256Hex } from '../../../src/shared/stableJson'

/** The key of an account that may use the bucket. */
export interface BucketKey {
  id: string
  secret: string
}

interface SignedRequest {
  method: 'GET' | 'PUT' | 'DELETE'
  /** Of the file. Its query is signed too. */
  address: URL
  /** Whoever uses the link has to send exactly these. */
  headers?: Record<string, string>
  key: BucketKey
  secondsToLive: number
  now?: Date
}

const ALGORITHM = 'GOOG4-HMAC-SHA256'
/** All files lie there: pages promise that they never leave the country. */
export const REGION = 'africa-south1'

/** The address by which anybody can do this one thing to a file for so long (signatures of version 4). */
export async function signAddress({
  method,
  address,
  headers = {},
  key,
  secondsToLive,
  now = new Date(),
}: SignedRequest): Promise<string> {
  const time = now.toISOString().replace(/[-:]|\.\d+/g, '')
  const scope = [time.slice(0, 8), REGION, 'storage', 'goog4_request']
  const sent = Object.entries({ host: address.host, ...headers }).sort(byName)
  const names = sent.map(([name]) => name).join(';')
  const query = [
    ...address.searchParams,
    ['X-Goog-Algorithm', ALGORITHM],
    ['X-Goog-Credential', [key.id, ...scope].join('/')],
    ['X-Goog-Date', time],
    ['X-Goog-Expires', String(secondsToLive)],
    ['X-Goog-SignedHeaders', names],
  ]
    .map((pair) => pair.map(encoded) as [string, string])
    .sort(byName)
    .map((pair) => pair.join('='))
    .join('&')

  const lines = sent.map(([name, value]) => `${name}:${value}\n`).join('')
  const request = [method, address.pathname, query, lines, names, 'UNSIGNED-PAYLOAD'].join('\n')
  const text = [ALGORITHM, time, scope.join('/'), await sha256Hex(request)].join('\n')
  let signature = new TextEncoder().encode(`GOOG4${key.secret}`)
  for (const part of [...scope, text]) signature = await hmac(signature, part)
  const hex = Array.from(signature, (byte) => byte.toString(16).padStart(2, '0')).join('')
  return `${address.origin}${address.pathname}?${query}&X-Goog-Signature=${hex}`
}

const byName = ([a]: [string, string], [b]: [string, string]) => (a < b ? -1 : a > b ? 1 : 0)

const encoded = (text: string) =>
  encodeURIComponent(text).replace(/[!'()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`)

async function hmac(key: Uint8Array<ArrayBuffer>, text: string): Promise<Uint8Array<ArrayBuffer>> {
  const imported = await crypto.subtle.importKey('raw', key, { name: 'HMAC', hash: 'SHA-256' }, false, [
    'sign',
  ])
  return new Uint8Array(await crypto.subtle.sign('HMAC', imported, new TextEncoder().encode(text)))
}
