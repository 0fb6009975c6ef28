import { storedKeys } from '@/shared/stored'

/*
 * Browsers answer a full disk by throwing away all that a site keeps, its database included, also where they have promised
 * not to. Local storage outlives that. So what exists nowhere else is copied there, and comes back from here when the
 * database begins anew.
 */

const PREFIX = 'tillora.copy.'

/** In characters. Browsers give a site five million, and the cart, the sign-in and the settings need some of them. */
const MOST_TAKEN = 3_000_000
/** A slip with a picture would take the place of many sales. */
const MOST_OF_ONE = 50_000

export type StoredChange = [key: IDBValidKey, record: object | null]

const nameOf = (store: string, key: IDBValidKey) => `${PREFIX}${store}/${String(key)}`

/** Other windows may have changed it, but not by much. */
let taken: number | undefined

const lengthOf = (name: string) => localStorage.getItem(name)?.length ?? 0

export function copyChanges(store: string, changes: readonly StoredChange[]): void {
  try {
    taken ??= storedKeys(PREFIX).reduce((sum, name) => sum + lengthOf(name), 0)
    for (const [key, record] of changes) {
      const name = nameOf(store, key)
      taken -= lengthOf(name)
      const text = record && JSON.stringify(record)
      if (text && text.length <= MOST_OF_ONE && taken + text.length <= MOST_TAKEN) {
        localStorage.setItem(name, text)
        taken += text.length
      } else localStorage.removeItem(name)
    }
  } catch (error) {
    taken = undefined
    console.warn('[offlineStorage] not copied to the second place', error)
  }
}

export const forgetCopies = (store: string): void => {
  taken = undefined
  for (const name of storedKeys(`${PREFIX}${store}/`)) localStorage.removeItem(name)
}

export const hasCopies = (): boolean => storedKeys(PREFIX).length > 0

export function readCopies(store: string): object[] {
  return storedKeys(`${PREFIX}${store}/`).flatMap((name) => {
    try {
      return [JSON.parse(localStorage.getItem(name)!)]
    } catch {
      return []
    }
  })
}
