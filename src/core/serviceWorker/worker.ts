import {
  answerAsset,
  answerPage,
  DOWNLOAD_PATIENCE_MS,
  dropOldFiles,
  isApplicationKept,
  keepApplication,
  SHELL_CACHE,
} from './applicationCache'
import { answerImage, evictImage } from './imageAnswers'
import { META_CACHE } from './imageCaches'
import { kindOf } from './requestKind'

/** Written in by the build, which also makes the worker of each build a new one to browsers. */
declare const BUILD_FILES: string[]

// The types of pages and of workers can't both be loaded, and the rest of the application needs the pages'.
interface WorkerEvent extends Event {
  waitUntil(work: Promise<unknown>): void
}
interface RequestEvent extends WorkerEvent {
  request: Request
  respondWith(answer: Promise<Response>): void
}
interface WorkerScope {
  addEventListener(type: 'install' | 'activate', listener: (event: WorkerEvent) => void): void
  addEventListener(type: 'fetch', listener: (event: RequestEvent) => void): void
  addEventListener(type: 'message', listener: (event: WorkerEvent & MessageEvent) => void): void
  skipWaiting(): Promise<void>
  clients: { claim(): Promise<void> }
  registration: ServiceWorkerRegistration
  location: Location
}
const worker = self as unknown as WorkerScope

worker.addEventListener('install', (event) => {
  void worker.skipWaiting()
  // What fails to arrive now is fetched when a page asks for it. A worker that is at fault must be replaceable.
  event.waitUntil(storeApplication().catch(() => {}))
})

async function storeApplication(): Promise<boolean> {
  const signal = AbortSignal.timeout(DOWNLOAD_PATIENCE_MS)
  return keepApplication(await fetch('/', { cache: 'no-cache', signal }), BUILD_FILES)
}

const keepWhole = async () =>
  (await isApplicationKept(BUILD_FILES)) || (await storeApplication().catch(() => false))

worker.addEventListener('activate', (event) => {
  event.waitUntil(dropOldCaches().then(() => worker.clients.claim()))
})

async function dropOldCaches(): Promise<void> {
  const isOld = (name: string) =>
    (name.startsWith('tillora-product-images-meta-') && name !== META_CACHE) ||
    (name.startsWith('tillora-app-shell-') && name !== SHELL_CACHE)
  const names = await caches.keys()
  await Promise.all(names.filter(isOld).map((name) => caches.delete(name)))
}

worker.addEventListener('fetch', (event) => {
  const { request } = event
  const keepAlive = (work: Promise<unknown>) => event.waitUntil(work)
  const kind = kindOf(request, worker.location.origin)
  if (kind === 'page') event.respondWith(answerPage(request, keepAlive, keepUp))
  if (kind === 'asset') event.respondWith(answerAsset(request, keepAlive))
  if (kind === 'image') event.respondWith(answerImage(request, keepAlive))
})

async function keepUp(): Promise<void> {
  const { installing, waiting } = worker.registration
  // The files of a newer build are no leftovers.
  if ((await keepWhole()) && !installing && !waiting) await dropOldFiles(BUILD_FILES)
}

worker.addEventListener('message', (event) => {
  const { type, url } = Object(event.data)
  if (type === 'SKIP_WAITING') void worker.skipWaiting()
  if (type === 'KEEP_APPLICATION')
    event.waitUntil(keepWhole().then((kept) => event.ports[0]?.postMessage(kept)))
  if (type === 'EVICT_IMAGE' && typeof url === 'string') event.waitUntil(evictImage(url))
})
