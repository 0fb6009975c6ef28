import { openDB } from 'idb'

/*
 * The key that protects what this device must be able to read again, such as the terminal's password. The browser
 * lets the page use it and never read it, so a copy of the device's storage is worth nothing elsewhere.
 */

export const DEVICE_DATABASE = 'tillora_device'
const STORE = 'keys'
const KEY_ID = 'credentials'
const IV_BYTES = 12

const open = () => openDB(DEVICE_DATABASE, 1, { upgrade: (db) => void db.createObjectStore(STORE) })

async function deviceKey(): Promise<CryptoKey> {
  const db = await open()
  try {
    const known: CryptoKey | undefined = await db.get(STORE, KEY_ID)
    if (known) return known
    const algorithm = { name: 'AES-GCM', length: 256 }
    const key = await crypto.subtle.generateKey(algorithm, false, ['encrypt', 'decrypt'])
    // Another window may have made one meanwhile: the first one stored is the device's.
    const { store, done } = db.transaction(STORE, 'readwrite')
    const first: CryptoKey | undefined = await store.get(KEY_ID)
    if (!first) await store.put(key, KEY_ID)
    await done
    return first ?? key
  } finally {
    db.close()
  }
}

export async function encryptForDevice(text: string): Promise<Uint8Array> {
  const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES))
  const secret = await crypto.subtle.encrypt(
    { name: 'AES-GCM', iv },
    await deviceKey(),
    new TextEncoder().encode(text),
  )
  return new Uint8Array([...iv, ...new Uint8Array(secret)])
}

/** Throws for what another device has encrypted, and after this one has lost its key. */
export async function decryptOnDevice(secret: Uint8Array<ArrayBuffer>): Promise<string> {
  const text = await crypto.subtle.decrypt(
    { name: 'AES-GCM', iv: secret.slice(0, IV_BYTES) },
    await deviceKey(),
    secret.slice(IV_BYTES),
  )
  return new TextDecoder().decode(text)
}
