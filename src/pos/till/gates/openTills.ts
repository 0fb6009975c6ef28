import { randomText } from '@/shared/ids'
import type { Till } from '../till'

/*
 * Several windows of a device may have the till open. What one of them leaves behind when it breaks off, another may
 * take over; what still stands on the screen of one is its own.
 */

const SESSION_TAG_KEY = 'tillora_pos_session_tag'

const tags = new WeakMap<Till, string>()

/** Tells this opening of the till from all others on the device. */
export function tagOf(till: Till): string {
  const known = tags.get(till)
  if (known) return known
  const tag = `${Date.now()}-${randomText(6)}`
  tags.set(till, tag)
  try {
    sessionStorage.setItem(SESSION_TAG_KEY, tag)
  } catch {
    // Only support staff read it.
  }
  return tag
}

const LOCK_PREFIX = 'tillora.till.'
const lockOf = (tag: string) => LOCK_PREFIX + tag

/** Tells other windows that the sale is not left over. Ends with the page, however that ends. */
export function claimCart(till: Till): () => void {
  let release = () => {}
  const held = new Promise<void>((resolve) => {
    release = resolve
  })
  void navigator.locks?.request(lockOf(tagOf(till)), () => held)
  return release
}

/** A page that is being reloaded has not quite gone yet. */
const GONE_WITHIN_MS = 1000

export async function isOpenElsewhere(tag: string | undefined): Promise<boolean> {
  if (!tag || !navigator.locks) return false
  const signal = AbortSignal.timeout(GONE_WITHIN_MS)
  return navigator.locks.request(lockOf(tag), { signal }, () => false).catch(() => true)
}

/** Calls back each time that a window has gone in which the till was still open when this one began. */
export function whenOthersGo(till: Till, act: () => void): () => void {
  const ending = new AbortController()
  const { signal } = ending
  const wait = async () => {
    const { held = [] } = (await navigator.locks?.query()) ?? {}
    for (const { name } of held) {
      if (!name?.startsWith(LOCK_PREFIX) || name === lockOf(tagOf(till))) continue
      navigator.locks.request(name, { signal }, () => {}).then(act, () => {})
    }
  }
  wait().catch((error) => console.warn('[POS] other windows not looked for:', error))
  return () => ending.abort()
}
