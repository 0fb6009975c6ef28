import {
  IMAGE_CACHE,
  isCacheableImageResponse,
  META_CACHE,
  readStoredAt,
  stampAge,
} from '@/core/serviceWorker/imageCaches'
import { getShellBridge } from '@/core/shell/bridge'
import { isDesktop } from '@/core/shell/platform'

const THUMB_SIZE = 300

const OBJECT_PATH = '/storage/v1/object/public/'
const RENDER_PATH = '/storage/v1/render/image/public/'

const WORKERS = 24
const FORCED_WORKERS = 32
const FETCH_LIMIT_MS = 8000

/** Images and unsent sales share the browser's room on the disk, and a sale that finds none is lost. */
const MAX_FILL = 0.8
const LOOK_AT_ROOM_EVERY = 200

const RESTAMP_AFTER_MS = 24 * 60 * 60_000

export type ImageProgress = (done: number, total: number) => void

function resizedUrl(url: string, size: number): string {
  let address: URL
  try {
    address = new URL(url, window.location.origin)
  } catch {
    return url
  }
  address.pathname = address.pathname.replace(OBJECT_PATH, RENDER_PATH)
  if (address.pathname.includes(RENDER_PATH)) {
    const render = { width: size, height: size, resize: 'cover', quality: 82 }
    for (const [name, value] of Object.entries(render)) address.searchParams.set(name, String(value))
  }
  return address.href
}

/** The desktop shell's page is a file: what comes with the application lies beside it. */
function shellUrl(url: string, size: number): string {
  if (/^https?:\/\//i.test(url)) return resizedUrl(url, size)
  return url.startsWith('/') ? `.${url}` : url
}

export function getThumbUrl(url: string | null | undefined, size = THUMB_SIZE): string | undefined {
  if (!url) return undefined
  return isDesktop() ? shellUrl(url, size) : resizedUrl(url, size)
}

export function getOriginalImageUrl(url: string | null | undefined): string | undefined {
  if (!url) return undefined
  return isDesktop() ? shellUrl(url, THUMB_SIZE) : url
}

type Urls = readonly (string | null | undefined)[]

const distinct = (urls: Urls) => [...new Set(urls.filter((url) => url))] as string[]

/** Stores pictures for the time without a network, and gives the number of those that are there. */
export async function prefetchThumbs(
  urls: Urls,
  size = THUMB_SIZE,
  onProgress?: ImageProgress,
  force = false,
): Promise<number> {
  return (
    (await cacheInShell(urls, size, force)) ??
    warmAll(distinct(urls.map((url) => getThumbUrl(url, size))), onProgress, force)
  )
}

export async function prefetchOriginals(
  urls: Urls,
  onProgress?: ImageProgress,
  force = false,
): Promise<number> {
  return (await cacheInShell(urls, 0, force)) ?? warmAll(distinct(urls), onProgress, force)
}

async function cacheInShell(urls: Urls, size: number, force: boolean): Promise<number | undefined> {
  const bridge = getShellBridge()
  if (!isDesktop() || !bridge?.cacheImages) return undefined
  const reply = await bridge.cacheImages(distinct(urls), [size], force)
  return reply?.cached ?? 0
}

async function warmAll(urls: string[], onProgress?: ImageProgress, force = false): Promise<number> {
  if (typeof caches === 'undefined') return 0
  const [images, ages] = await Promise.all([caches.open(IMAGE_CACHE), caches.open(META_CACHE)])
  const stored = new Set(force ? [] : (await images.keys()).map(({ url }) => url))
  let next = 0
  let done = 0
  let cached = 0
  let hasRoom = true
  const warm = async (url: string): Promise<boolean> => {
    const request = new Request(url, { mode: 'no-cors', credentials: 'omit' })
    if (stored.has(request.url)) {
      await stampUsed(ages, request.url)
      return true
    }
    if (!navigator.onLine || !hasRoom) return false
    const response = await fetchImage(url, force)
    if (!isCacheableImageResponse(response)) return false
    await images.put(request, response)
    await stampAge(ages, request.url)
    return true
  }
  const work = async () => {
    while (next < urls.length) {
      const at = next++
      if (!force) await whenIdle()
      if (at % LOOK_AT_ROOM_EVERY === 0) hasRoom = await isRoomLeft()
      if (await warm(urls[at]!).catch(() => false)) cached++
      onProgress?.(++done, urls.length)
    }
  }
  await Promise.all(Array.from({ length: force ? FORCED_WORKERS : WORKERS }, work))
  return cached
}

/** Images out of use for a week may go when there are too many. Writing a stamp takes longer than all the rest. */
async function stampUsed(ages: Cache, url: string): Promise<void> {
  if (Date.now() - (await readStoredAt(ages, url)) > RESTAMP_AFTER_MS) await stampAge(ages, url)
}

/** Ten thousand pictures take minutes, in which a cashier sells. Whoever asked for them by name waits for them. */
const whenIdle = () =>
  new Promise<unknown>((resolve) => {
    if ('requestIdleCallback' in window) requestIdleCallback(resolve)
    else setTimeout(resolve)
  })

async function isRoomLeft(): Promise<boolean> {
  const { usage = 0, quota = 0 } = (await navigator.storage?.estimate?.()) ?? {}
  return !quota || usage < quota * MAX_FILL
}

async function fetchImage(url: string, force: boolean): Promise<Response> {
  const get = (mode: RequestMode) =>
    fetch(url, {
      mode,
      credentials: 'omit',
      cache: force ? 'reload' : 'default',
      // Sales go over the same line.
      priority: 'low',
      signal: AbortSignal.timeout(FETCH_LIMIT_MS),
    })
  // A host that doesn't allow its pictures to be read still lets them be shown.
  return get('cors').catch(() => get('no-cors'))
}
