import { withTimeout } from '@/shared/withTimeout'
import { assetsNamedIn } from '../versions/assetNames'
import { waitingPage } from './waitingPage'

const CACHE_VERSION = 'v9'
export const SHELL_CACHE = `tillora-app-shell-${CACHE_VERSION}`

/** The one page of the application, whatever screen its address names. */
const PAGE = '/'

/** A line that is up but leads nowhere lets a request hang for minutes, with the cashier before a white screen. */
const PAGE_PATIENCE_MS = 3000

/** Browsers open six connections to a host. The screen that is being used needs some of them. */
const DOWNLOADS_AT_ONCE = 3

/** The largest file takes ten seconds on a slow line. One on a line that leads nowhere would hold up all others for ever. */
export const DOWNLOAD_PATIENCE_MS = 60_000

/** An opened page, the worker's own start and a page that asks may all want the same: together they'd fetch it three times. */
let lastTurn: Promise<unknown> = Promise.resolve()

/** Each page holds a lock with this name and its own script, as long as it may ask for files of its build. */
export const BUILD_LOCK = 'tillora.build:'

export type KeepAlive = (work: Promise<unknown>) => void

const pathOf = ({ url }: Request) => new URL(url).pathname

/** What the application can't do without. Pictures and companies' fonts are kept once they have been shown. */
const isCode = (file: string): boolean => /\.(m?js|css|wasm)$/.test(file)

/** Hosts that know every address answer a missing file with the application's page. */
const isHtml = (response: Response) => response.headers.get('content-type')?.startsWith('text/html') === true

export async function answerPage(
  request: Request,
  keepAlive: KeepAlive,
  keepUp: () => Promise<void>,
): Promise<Response> {
  const online = fetch(request)
  // Of an answer that is copied each byte would pass through this worker, which a new build's may replace at that moment.
  keepAlive(online.then(keepUp).catch(() => {}))
  const cache = await caches.open(SHELL_CACHE)
  const stored = await cache.match(PAGE)
  const answer = await (stored ? withTimeout(online, PAGE_PATIENCE_MS) : online).catch(() => undefined)
  // A site in trouble, or one that is just being published, is no reason not to sell.
  if (answer && answer.status < 400) return answer
  return stored ?? waitForLine(request, answer?.status)
}

function waitForLine(request: Request, status = 503): Response {
  // The desktop shell has a copy of its own, and opens it when the first page fails to load.
  if (new URL(request.url).searchParams.get('terminal') === '1') return Response.error()
  return new Response(waitingPage, { status, headers: { 'Content-Type': 'text/html; charset=utf-8' } })
}

export async function answerAsset(request: Request, keepAlive: KeepAlive): Promise<Response> {
  const cache = await caches.open(SHELL_CACHE)
  const stored = await cache.match(request, { ignoreVary: true })
  if (stored) return stored
  try {
    const response = await fetch(request)
    if (response.ok && !isHtml(response)) keepAlive(cache.put(request, response.clone()).catch(() => {}))
    return response
  } catch {
    return new Response('', { status: 504, statusText: 'Offline' })
  }
}

/**
 * Keeps a whole build for a start without a network: first its files, then the page that needs them. Until all
 * are there, the build before it stands. The page of another build is left to that build's own worker.
 */
export async function keepApplication(page: Response, files: string[]): Promise<boolean> {
  if (!(await isOfBuild(page, files))) return false
  const turn = lastTurn.then(async () => {
    const cache = await caches.open(SHELL_CACHE)
    await storeMissing(cache, files)
    await cache.put(PAGE, page)
    return true
  })
  lastTurn = turn.catch(() => {})
  return turn
}

async function isOfBuild(page: Response, files: string[]): Promise<boolean> {
  if (!page.ok || !isHtml(page)) return false
  const needed = assetsNamedIn(await page.clone().text())
  return needed.length > 0 && needed.every((file) => files.includes(file))
}

/** Whether the device has all of this build, and would open it without a line. */
export async function isApplicationKept(files: string[]): Promise<boolean> {
  const cache = await caches.open(SHELL_CACHE)
  const page = await cache.match(PAGE)
  return page !== undefined && (await isOfBuild(page, files)) && (await missingIn(cache, files)).length === 0
}

async function missingIn(cache: Cache, files: string[]): Promise<string[]> {
  const stored = new Set((await cache.keys()).map(pathOf))
  return files.filter((file) => isCode(file) && !stored.has(file))
}

async function storeMissing(cache: Cache, files: string[]): Promise<void> {
  const missing = await missingIn(cache, files)
  const download = async () => {
    for (let file = missing.pop(); file; file = missing.pop()) {
      const response = await fetch(file, {
        priority: 'low',
        signal: AbortSignal.timeout(DOWNLOAD_PATIENCE_MS),
      })
      if (!response.ok || isHtml(response)) throw new Error(`${file} is missing on the server`)
      await cache.put(file, response)
    }
  }
  await Promise.all(Array.from({ length: DOWNLOADS_AT_ONCE }, download))
}

/** An open page loads screens of its own build for as long as it stands. After that its files only take up room. */
export async function dropOldFiles(files: string[]): Promise<void> {
  const { held = [] } = await navigator.locks.query()
  const inUse = held.flatMap(({ name }) =>
    name?.startsWith(BUILD_LOCK) ? name.slice(BUILD_LOCK.length) : [],
  )
  if (!inUse.every((script) => files.includes(script))) return
  const cache = await caches.open(SHELL_CACHE)
  const old = (await cache.keys()).filter((file) => pathOf(file) !== PAGE && !files.includes(pathOf(file)))
  await Promise.all(old.map((file) => cache.delete(file)))
}
