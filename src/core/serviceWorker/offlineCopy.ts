import { notify } from '@/ui/layers/toast'
import { noteRoom, readDiskState } from '../offline/diskRoom'
import { hasCopies } from '../offline/secondPlace'
import { SHELL_CACHE } from './applicationCache'
import { SITE_PROBE } from './waitingPage'

/** Browsers may throw the copy away, and a till stays open for weeks. */
const LOOK_EVERY_MS = 5 * 60_000

/** A till that has its copy is getting ready for the first customer, out of that copy. */
const FIRST_LOOK_MS = 30_000

/** At first a broken line is often back within seconds. On a full disk each try only fetches what it can't keep. */
const FIRST_TRY_AGAIN_MS = 5000

/** Within this time the worker has fetched the whole application on a slow line, or has given up. */
const ANSWER_PATIENCE_MS = 10 * 60_000

const SITE_PATIENCE_MS = 5000

let timer: ReturnType<typeof setTimeout> | undefined
let isAsking = false
let wait = FIRST_TRY_AGAIN_MS

/**
 * Has the worker fetch what the device lacks for a start without a line, until it has all of it: the line may break in the
 * middle of that, and no other page may be opened for weeks.
 */
export function keepOfflineCopy(): void {
  window.addEventListener('online', () => {
    wait = FIRST_TRY_AGAIN_MS
    void ask()
  })
  void isOnDevice().then((isThere) => {
    if (isThere) timer ??= setTimeout(ask, FIRST_LOOK_MS)
    else void ask()
  })
}

async function ask(): Promise<void> {
  if (isAsking) return
  isAsking = true
  clearTimeout(timer)
  const isKept = await askWorker().catch(() => false)
  isAsking = false
  if (isKept) void noteRoom()
  timer = setTimeout(ask, isKept ? LOOK_EVERY_MS : wait)
  wait = isKept ? FIRST_TRY_AGAIN_MS : Math.min(wait * 2, LOOK_EVERY_MS)
}

async function askWorker(): Promise<boolean> {
  // On a full disk the attempt alone makes browsers throw away what else is kept here.
  if (readDiskState().isFull && hasCopies()) return false
  // The worker itself may not have arrived. Where it has, this asks nobody.
  const { active } = await navigator.serviceWorker.register('/sw.js')
  if (!active) return false
  const { port1, port2 } = new MessageChannel()
  return new Promise((resolve) => {
    port1.onmessage = ({ data }) => resolve(data === true)
    setTimeout(resolve, ANSWER_PATIENCE_MS, false)
    active.postMessage({ type: 'KEEP_APPLICATION' }, [port2])
  })
}

/** The worker keeps the page last, when the device has all that it needs. */
async function isOnDevice(): Promise<boolean> {
  try {
    return (await caches.match('/', { cacheName: SHELL_CACHE })) !== undefined
  } catch {
    return false
  }
}

async function doesSiteAnswer(): Promise<boolean> {
  try {
    const signal = AbortSignal.timeout(SITE_PATIENCE_MS)
    return (await fetch(SITE_PROBE + Date.now(), { cache: 'no-store', signal })).ok
  } catch {
    return false
  }
}

/** Whether a reload leads to the application. Without a copy and a line it would take away what still stands there. */
export async function opensAgain(): Promise<boolean> {
  // A shell brings its own files.
  if (!/^https?:$/.test(window.location.protocol)) return true
  return (await isOnDevice()) || (await doesSiteAnswer())
}

/** For whoever asks for a reload: where it would lead nowhere, he is told instead. */
export async function mayReloadNow(): Promise<boolean> {
  if (await opensAgain()) return true
  notify.warning('Not reloaded: there is no connection', {
    id: 'no-reload',
    description:
      'This device can’t open Tillora without one yet. Go on as it is, and try again once it is back.',
  })
  return false
}

export async function reloadPage(): Promise<void> {
  if (await mayReloadNow()) window.location.reload()
}
