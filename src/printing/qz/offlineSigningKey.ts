import { openDB } from 'idb'
import { backendClient } from '@/core/backendClient'
import { getTerminalAuth } from '@/device/terminalAuth'
import { importSigningKey, isPrivateKeyText, signText } from '@/shared/signingKey'
import { printDebugLog } from '../printDebugLog'

/*
 * The key with which a terminal signs for QZ Tray while the server can't. The database holds a key object that signs
 * and can't be read, never the key's text.
 */

const DATABASE = 'tillora_qz_signing'
const STORE = 'keys'
const RECORD = 'site'

interface SigningRecord {
  key: CryptoKey
  /** May be empty: the certificate is fetched apart from the key. */
  cert: string
}

async function inStore<Result>(work: (db: Awaited<ReturnType<typeof open>>) => Promise<Result>) {
  const db = await open()
  try {
    return await work(db)
  } finally {
    db.close()
  }
}
const open = () => openDB(DATABASE, 1, { upgrade: (db) => void db.createObjectStore(STORE) })

let lookUp: Promise<SigningRecord | null> | null = null

const getOfflineSigningKey = (): Promise<SigningRecord | null> => {
  lookUp ??= inStore<SigningRecord | undefined>((db) => db.get(STORE, RECORD))
    .catch(() => undefined)
    .then((record) => record ?? fetchOfflineSigningKey())
  return lookUp
}

/** Asks the server again after a look-up that found nothing, such as one before the terminal was registered. */
export async function ensureOfflineSigningKey(): Promise<void> {
  if (!(await getOfflineSigningKey())) lookUp = fetchOfflineSigningKey()
  await lookUp
}

export const getOfflineCertificate = async (): Promise<string> => (await getOfflineSigningKey())?.cert ?? ''

/** Only a registered terminal gets the key, whoever is signed in on it. */
async function fetchOfflineSigningKey(): Promise<SigningRecord | null> {
  const terminalAuth = getTerminalAuth()
  if (!terminalAuth) return null
  try {
    const ask = (action: string, body?: object) =>
      backendClient.functions.invoke<unknown>(`qz-signing-key?action=${action}`, {
        method: body ? 'POST' : 'GET',
        body: body as Record<string, unknown>,
      })
    const { data: pem } = await ask('key', { terminalAuth })
    if (typeof pem !== 'string' || !isPrivateKeyText(pem)) return null
    const { data: cert } = await ask('cert')
    const record = { key: await importSigningKey(pem), cert: typeof cert === 'string' ? cert : '' }
    await inStore((db) => db.put(STORE, record, RECORD)).catch((error) =>
      console.warn('[qz-offline-sign] IDB cache failed (in-memory only):', error),
    )
    return record
  } catch (error) {
    console.warn('[qz-offline-sign] fetch failed', error)
    return null
  }
}

/** Empty when this terminal can't sign: QZ Tray then asks the person who stands there. */
export async function signLocally(text: string): Promise<string> {
  try {
    const record = await getOfflineSigningKey()
    if (record) return await signText(record.key, text)
    printDebugLog.append(
      'qz.offlineSign.noKey',
      'No cached QZ signing key — prompt may appear',
      undefined,
      'warn',
    )
  } catch (error) {
    printDebugLog.append('qz.offlineSign.error', 'Local QZ signing failed', error, 'error')
  }
  return ''
}
