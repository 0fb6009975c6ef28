import type { KeepAlive } from './applicationCache'
import {
  IMAGE_CACHE,
  isCacheableImageResponse,
  META_CACHE,
  metaKey,
  readStoredAt,
  stampAge,
} from './imageCaches'

const DAY = 24 * 60 * 60_000
const MAX_ENTRIES = 20_000
const RETENTION_MS = 7 * DAY
const REVALIDATE_AFTER_MS = 7 * DAY

/** Looking through 20,000 images takes a while, and a new catalogue brings thousands at once. */
const TRIM_EVERY = 200
let storedSinceTrim = TRIM_EVERY

const OBJECT_PATH = '/storage/v1/object/public/'
const RESIZED_PATH = '/storage/v1/render/image/public/'

/** What shows at once: the kept image however old, renewed behind the scenes. */
export async function answerImage(request: Request, keepAlive: KeepAlive): Promise<Response> {
  const cache = await caches.open(IMAGE_CACHE)
  if (request.cache !== 'reload' && request.cache !== 'no-store') {
    const stored = usable(await cache.match(request, { ignoreVary: true }), request)
    if (stored) {
      keepAlive(refreshWhenOld(cache, request).catch(() => {}))
      return stored
    }
    const older = usable(await matchLegacyImage(cache, [request]), request)
    if (older) return older
  }
  try {
    const response = await fetchImage(request)
    if (isCacheableImageResponse(response)) {
      keepAlive(storeAndTrim(cache, request, response.clone()).catch(() => {}))
    }
    return response
  } catch {
    const variants = imageVariantRequests(request)
    const found = (await matchAny(cache, variants)) ?? (await matchLegacyImage(cache, variants))
    return usable(found, request) ?? new Response('', { status: 504, statusText: 'Offline' })
  }
}

/** Only a picture on the screen can show an opaque answer. A receipt that reads its logo's bytes needs a real one. */
function usable(stored: Response | undefined, request: Request): Response | undefined {
  return stored?.type === 'opaque' && request.mode !== 'no-cors' ? undefined : stored
}

/**
 * Browsers hide how large an opaque answer is by counting it as hundreds of kilobytes. 10,000 thumbnails would take
 * gigabytes of the site's room on the disk, which unsent sales need. The backend's public images can be had openly.
 */
async function fetchImage(request: Request): Promise<Response> {
  const { pathname } = new URL(request.url)
  if (request.mode === 'no-cors' && (pathname.includes(OBJECT_PATH) || pathname.includes(RESIZED_PATH))) {
    try {
      return await fetch(new Request(request, { mode: 'cors', credentials: 'omit' }))
    } catch {
      // A storage host that doesn't allow it still shows its pictures.
    }
  }
  return fetch(request)
}

async function storeImage(cache: Cache, request: Request, response: Response): Promise<void> {
  await cache.put(request, response)
  await stampAge(await caches.open(META_CACHE), request.url)
}

async function refreshWhenOld(cache: Cache, request: Request): Promise<void> {
  const storedAt = await readStoredAt(await caches.open(META_CACHE), request.url)
  if (Date.now() - storedAt <= REVALIDATE_AFTER_MS) return
  const response = await fetchImage(request)
  if (isCacheableImageResponse(response)) await storeImage(cache, request, response)
}

async function storeAndTrim(cache: Cache, request: Request, response: Response): Promise<void> {
  await storeImage(cache, request, response)
  if (++storedSinceTrim < TRIM_EVERY) return
  storedSinceTrim = 0
  await trimCache(cache, await caches.open(META_CACHE))
}

/** Never takes an image that was stored this week: a large catalogue may need more room than the limit. */
export async function trimCache(cache: Cache, meta: Cache, maxEntries = MAX_ENTRIES): Promise<void> {
  const images = await cache.keys()
  const excess = images.length - maxEntries
  if (excess <= 0) return
  const dated = await Promise.all(
    images.map(async (image) => ({ image, storedAt: await readStoredAt(meta, image.url) })),
  )
  const evictable = dated
    .filter(({ storedAt }) => Date.now() - storedAt > RETENTION_MS)
    .sort((one, other) => one.storedAt - other.storedAt)
  for (const { image } of evictable.slice(0, excess)) {
    await cache.delete(image, { ignoreVary: true })
    await meta.delete(metaKey(image.url))
  }
}

/** What shows the same picture: the request itself, without its query, and the full size of a resized one. */
export function imageVariantRequests(request: Request): Request[] {
  const url = new URL(request.url)
  const addresses = [url.origin + url.pathname]
  if (url.pathname.includes(RESIZED_PATH)) addresses.push(addresses[0]!.replace(RESIZED_PATH, OBJECT_PATH))
  const others = addresses.filter((address) => address !== request.url)
  return [request, ...others.map((address) => new Request(address, { mode: 'no-cors', credentials: 'omit' }))]
}

async function matchAny(cache: Cache, candidates: Request[]): Promise<Response | undefined> {
  for (const candidate of candidates) {
    const found = await matchOne(cache, candidate)
    if (found) return found
  }
}

const matchOne = async (cache: Cache, request: Request) =>
  (await cache.match(request, { ignoreVary: true })) ??
  cache.match(request, { ignoreSearch: true, ignoreVary: true })

async function legacyCaches(): Promise<Cache[]> {
  const names = (await caches.keys()).filter(
    (name) =>
      name.startsWith('tillora-product-images-') &&
      !name.startsWith('tillora-product-images-meta-') &&
      name !== IMAGE_CACHE,
  )
  return Promise.all(names.map((name) => caches.open(name)))
}

/** Images of an earlier version move over as they are asked for, so a new version never empties an offline till. */
async function matchLegacyImage(cache: Cache, candidates: Request[]): Promise<Response | undefined> {
  for (const legacy of await legacyCaches()) {
    for (const candidate of candidates) {
      const found = await matchOne(legacy, candidate)
      if (!found) continue
      await cache.put(candidate, found.clone()).catch(() => {})
      return found
    }
  }
}

/** The image was replaced: no copy of the old one may show again. */
export async function evictImage(url: string): Promise<void> {
  const holders = [await caches.open(IMAGE_CACHE), ...(await legacyCaches())]
  await Promise.all(holders.map((cache) => cache.delete(url, { ignoreSearch: true, ignoreVary: true })))
  await (await caches.open(META_CACHE)).delete(metaKey(url))
}
