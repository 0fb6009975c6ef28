import { CLIENT_DOCUMENT_MAX_BYTES } from '../../../src/clients/documents/documentRules'
import { REGION, signAddress } from './signedRequest'

/** Where clients' papers lie. Browsers reach it by links alone, each of which does one thing for a short time. */
export interface DocumentStore {
  region: string
  /** For one file of this type, to a place where none is yet. The headers have to be sent with it. */
  uploadLink(path: string, type: string): Promise<{ url: string; headers: Record<string, string> }>
  openLink(path: string, fileName: string): Promise<string>
  /** Null where no file is. */
  read(path: string): Promise<Uint8Array<ArrayBuffer> | null>
  remove(path: string): Promise<void>
}

/** The page uploads at once. What has begun by then may take as long as the line needs. */
const UPLOAD_S = 120
/** A browser follows at once. A viewer of PDFs asks for their pages a little later. */
const OPEN_S = 30
const OWN_REQUEST_S = 30

/** The bucket that the settings name; null where they name none. */
export function documentStore(setting: (name: string) => string | undefined): DocumentStore | null {
  const bucket = setting('CLIENT_DOCUMENTS_BUCKET')
  const id = setting('CLIENT_DOCUMENTS_KEY_ID')
  const secret = setting('CLIENT_DOCUMENTS_KEY_SECRET')
  if (!bucket || !id || !secret) return null
  const key = { id, secret }
  const host = setting('CLIENT_DOCUMENTS_HOST') ?? 'https://storage.googleapis.com'
  const addressOf = (path: string) => new URL(`${host}/${bucket}/${path}`)

  async function ask(method: 'GET' | 'DELETE', path: string): Promise<Response | null> {
    const address = await signAddress({ method, address: addressOf(path), key, secondsToLive: OWN_REQUEST_S })
    const response = await fetch(address, { method, signal: AbortSignal.timeout(OWN_REQUEST_S * 1000) })
    if (response.status === 404) return null
    // The address opens the file, so it goes into no log.
    if (!response.ok) throw new Error(`The document store answered ${method} with ${response.status}`)
    return response
  }

  return {
    region: REGION,
    async uploadLink(path, type) {
      const headers = {
        'content-type': type,
        // What was confirmed can't be replaced by the same link.
        'x-goog-if-generation-match': '0',
        'x-goog-content-length-range': `0,${CLIENT_DOCUMENT_MAX_BYTES}`,
      }
      const address = addressOf(path)
      return {
        url: await signAddress({ method: 'PUT', address, headers, key, secondsToLive: UPLOAD_S }),
        headers,
      }
    },
    async openLink(path, fileName) {
      const address = addressOf(path)
      const name = encodeURIComponent(fileName).replaceAll("'", '%27')
      address.searchParams.set('response-content-disposition', `inline; filename*=UTF-8''${name}`)
      return signAddress({ method: 'GET', address, key, secondsToLive: OPEN_S })
    },
    async read(path) {
      const response = await ask('GET', path)
      return response && new Uint8Array(await response.arrayBuffer())
    },
    async remove(path) {
      await ask('DELETE', path)
    },
  }
}
