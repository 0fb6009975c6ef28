import { existsSync, readdirSync, readFileSync, realpathSync, renameSync, rmSync, statSync } from 'node:fs'
import type { IncomingMessage, RequestListener, Server, ServerResponse } from 'node:http'
import { join, relative } from 'node:path'
import { parseEnv } from 'node:util'
import { getRequestListener } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import { Hono, type MiddlewareHandler } from 'hono'
import { compress } from 'hono/compress'
import { buildSettings } from '../scripts/buildSettings'
import { readInstaller } from '../scripts/installers'
import { PROJECT_DIR } from './db/files'
import { DEFAULT_ANON_KEY } from './server'

const DIST = join(PROJECT_DIR, 'dist')
/** The pages of `npm run serve`: whoever tries something out beside it must not give its guests other ones. */
export const PAGES_IN_USE = join(PROJECT_DIR, '.cache/pages')
const SOURCES = ['src', 'public', 'scripts', 'index.html', 'vite.config.ts', 'package-lock.json']
const SETTING_FILES = ['.env', '.env.local', '.env.production', '.env.production.local']

function newestChange(path: string): number {
  const stats = statSync(path, { throwIfNoEntry: false })
  if (!stats) return 0
  if (!stats.isDirectory()) return stats.mtimeMs
  return Math.max(stats.mtimeMs, ...readdirSync(path).map((name) => newestChange(join(path, name))))
}

/**
 * A local start always talks to its own backend, whatever an `.env` file says for the hosted one: test sales
 * would land in a real company.
 */
function chooseOwnBackend(): void {
  process.env.VITE_BACKEND_URL = ''
  process.env.VITE_BACKEND_ANON_KEY ??= ''
}

/** As the build reads them: the environment stands above the files, and a later file above an earlier one. */
function settingsNow(): string {
  const files = SETTING_FILES.map((name) => join(PROJECT_DIR, name)).filter((file) => existsSync(file))
  return buildSettings(
    Object.assign({}, ...files.map((file) => parseEnv(readFileSync(file, 'utf8'))), process.env),
  )
}

function isCurrent(dist: string): boolean {
  const built = statSync(join(dist, 'settings.txt'), { throwIfNoEntry: false })
  if (!built || readFileSync(join(dist, 'settings.txt'), 'utf8') !== settingsNow()) return false
  return SOURCES.every((source) => newestChange(join(PROJECT_DIR, source)) <= built.mtimeMs)
}

export async function buildApplication(say: (line: string) => void, dist = DIST): Promise<void> {
  chooseOwnBackend()
  if (isCurrent(dist)) return
  say('Building the application ...')
  const { build } = await import('vite')
  const draft = join(PROJECT_DIR, `.cache/build-${process.pid}`)
  await build({ root: PROJECT_DIR, logLevel: 'warn', build: { outDir: draft, emptyOutDir: true } })
  // Another process may be serving what was there: it changes at once.
  const before = `${draft}-before`
  if (existsSync(dist)) renameSync(dist, before)
  renameSync(draft, dist)
  rmSync(before, { recursive: true, force: true })
}

/** Names under `assets/` carry their content's digest; everything else may change with the next release. */
function caching(file: string): string {
  if (file.startsWith('assets/')) return 'public, max-age=31536000, immutable'
  return /\.(png|jpe?g|svg|webp|ico|mp4|pdf)$/.test(file) ? 'public, max-age=3600' : 'no-cache'
}

/** What the page can't say of itself. A host sends the same (README). */
const HEADERS = {
  // Another site could lay its own picture over ours and lead the user's clicks.
  'content-security-policy': "frame-ancestors 'self'",
  'x-content-type-options': 'nosniff',
}

/** They ask the server that they came from, as the pages do. False when the request is for something else. */
function answerInstaller(publicDir: string, request: IncomingMessage, response: ServerResponse): boolean {
  const name = /^\/downloads\/([^/?]+)/.exec(request.url ?? '')?.[1]
  if (!name) return false
  const address = process.env.TILLORA_PUBLIC_URL ?? `http://${request.headers.host}`
  const anonKey = process.env.VITE_BACKEND_ANON_KEY || DEFAULT_ANON_KEY
  let text: string | null
  try {
    text = readInstaller(publicDir, name, { backend: address, anonKey, site: address })
  } catch (error) {
    response.writeHead(400, { ...HEADERS, 'content-type': 'text/plain' }).end((error as Error).message)
    return true
  }
  if (text === null) return false
  const type = name.endsWith('.txt') ? 'text/plain' : 'application/octet-stream'
  response.writeHead(200, { ...HEADERS, 'content-type': type, 'cache-control': 'no-cache' }).end(text)
  return true
}

export function builtApplication(dist = DIST): RequestListener {
  const app = new Hono()
  const options: Parameters<typeof serveStatic>[0] = {
    root: dist,
    onFound: (path, c) => c.header('cache-control', caching(relative(dist, path).replaceAll('\\', '/'))),
  }
  app.use(compress(), async (c, next) => {
    await next()
    for (const [name, value] of Object.entries(HEADERS)) c.header(name, value)
  })
  // Addresses of screens are made up by the application; a missing file stays missing.
  const page = (path: string): MiddlewareHandler => {
    const serve = serveStatic({ ...options, path })
    return (c, next) => (c.req.header('accept')?.includes('text/html') ? serve(c, next) : next())
  }
  // People get it. Devices look here for the application that they keep, and for a newer one.
  app.get('/', page('home.html'))
  app.get('/enterprise', page('enterprise.html'))
  app.use(serveStatic(options))
  app.get('/join/*', page('join.html'))
  app.get('/count/*', page('join.html'))
  app.get('*', page('index.html'))
  const answer = getRequestListener(app.fetch)
  return (request, response) => {
    if (!answerInstaller(dist, request, response)) return answer(request, response)
  }
}

/** The application from its sources, reloading as they change. */
export async function liveApplication(server: Server): Promise<RequestListener> {
  chooseOwnBackend()
  const { createServer } = await import('vite')
  const vite = await createServer({
    root: PROJECT_DIR,
    appType: 'spa',
    server: {
      middlewareMode: true,
      hmr: { server },
      // By itself it serves the whole project, with the keys and the database of the data folder.
      fs: { allow: ['src', 'public', 'node_modules'].map((name) => realpathSync(join(PROJECT_DIR, name))) },
    },
  })
  server.once('close', () => vite.close())
  return (request, response) => {
    if (answerInstaller(vite.config.publicDir, request, response)) return
    for (const [name, value] of Object.entries(HEADERS)) response.setHeader(name, value)
    vite.middlewares(request, response)
  }
}
