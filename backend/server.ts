import { randomUUID } from 'node:crypto'
import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { join, resolve } from 'node:path'
import { getRequestListener } from '@hono/node-server'
import { type Context, Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { cors } from 'hono/cors'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { identify, keysOf, makeKeys, sealingKeyOf } from './auth/keys'
import { authRoutes } from './auth/routes'
import { makeSigningPair, type SigningPair, signingPairOf } from './auth/signingPair'
import { type BackendContext, HttpError, isBrokenOff } from './context'
import { prepareServer } from './db/build'
import type { Database } from './db/database'
import { openDataFolder, openTemporary } from './db/folder'
import type { Purpose } from './db/purpose'
import { functionRoutes } from './functions/runtime/routes'
import { attachRealtime, type Realtime } from './realtime/attach'
import { restRoutes } from './rest/routes'
import { KEEP_ALIVE_MS } from './rest/serve'
import { StartError } from './startError'
import { bucketSettings, documentBucketRoutes } from './storage/documentBucket'
import { storageRoutes } from './storage/routes'

export const DEFAULT_PORT = 5180
export const DEFAULT_DATA_DIR = '.data'
/** Not a secret: it says which deployment a request is meant for and gives the rights of a visitor. */
export const DEFAULT_ANON_KEY = 'tillora-local'

/** A photographed menu of 10 MB travels as base64, which makes 14 of it. */
const BODY_LIMIT = 15 * 1024 * 1024
/** Files are refused by the rules of their bucket; this only keeps a request from filling the memory. */
const UPLOAD_LIMIT = 50 * 1024 * 1024
/** How long a stop waits for replies that are under way. */
const CLOSE_GRACE_MS = 3000

export interface BackendOptions {
  /** 0 takes any free port. */
  port?: number
  host?: string
  /** Null keeps everything in a temporary database that is gone with `close`. */
  dataDir?: string | null
  /** Settings that stand above the environment's. */
  settings?: Record<string, string | undefined>
  /** Serves what isn't the backend's own: the application. */
  site?: (server: Server) => RequestListener | Promise<RequestListener>
  functionsDir?: string
  /** What the database is for, when it isn't the demonstration. */
  purpose?: Purpose
  /** Gets the lines that a person should read. */
  say?: (line: string) => void
}

/** Browsers make passkeys for names alone, not for numbers. */
const LOCAL_HOSTS = ['127.0.0.1', '0.0.0.0', '::']

export interface Backend {
  url: string
  context: BackendContext
  anonKey: string
  serviceKey: string
  close(): Promise<void>
}

export async function startBackend(options: BackendOptions = {}): Promise<Backend> {
  const setting = (name: string) => options.settings?.[name] ?? process.env[name]
  const say = options.say ?? console.log
  const dataDir =
    options.dataDir === null
      ? null
      : resolve(options.dataDir ?? setting('TILLORA_DATA_DIR') ?? DEFAULT_DATA_DIR)
  const host = options.host ?? setting('TILLORA_HOST') ?? '127.0.0.1'
  const port = options.port ?? Number(setting('TILLORA_PORT') ?? DEFAULT_PORT)

  const db = await openDatabase(setting('DATABASE_URL'), dataDir, say, options.purpose)
  try {
    const keys = dataDir ? keysOf(dataDir) : makeKeys()
    const anonKey = setting('VITE_BACKEND_ANON_KEY') || DEFAULT_ANON_KEY
    const identity = identify(keys, anonKey)
    let signingPair: SigningPair | undefined
    const madeSetting = (name: string) => {
      if (name === 'SEALING_KEY') return sealingKeyOf(keys)
      if (name.startsWith('CLIENT_DOCUMENTS_') && !setting('CLIENT_DOCUMENTS_BUCKET')) {
        return bucketSettings(context, keys.tokenSecret)[name as keyof ReturnType<typeof bucketSettings>]
      }
      if (!name.startsWith('QZ_SIGNING_')) return
      signingPair ??= dataDir ? signingPairOf(dataDir) : makeSigningPair()
      return signingPair[name as keyof SigningPair]
    }
    let url = ''
    const context: BackendContext = {
      db,
      callerOf: identity.callerOf,
      signToken: identity.signToken,
      filesDir: dataDir && join(dataDir, 'files'),
      publicUrl: () => setting('TILLORA_PUBLIC_URL') ?? url,
      setting: (name) => setting(name) ?? madeSetting(name),
    }

    const server = createServer({ keepAliveTimeout: KEEP_ALIVE_MS })
    const stop = stopperOf(server)
    const realtime = attachRealtime(server, context)
    const api = getRequestListener(apiOf(context, realtime, identity.hasKey, options.functionsDir).fetch)
    const site = await options.site?.(server)
    server.on('request', (request, response) => {
      const { url = '/' } = request
      // Nobody catches what a site throws at an address that is none, so it would end the process.
      if (!url.startsWith('/') && !URL.canParse(url)) response.writeHead(400).end()
      else if (site && !isApi(url)) site(request, response)
      else api(request, response)
    })
    await listen(server, port, host)
    url = `http://${LOCAL_HOSTS.includes(host) ? 'localhost' : host}:${(server.address() as AddressInfo).port}`

    let closing: Promise<void> | undefined
    const close = () => {
      closing ??= realtime
        .close()
        .then(stop)
        .then(() => db.close())
      return closing
    }
    return { url, context, anonKey, serviceKey: keys.serviceKey, close }
  } catch (error) {
    await db.close()
    throw error
  }
}

async function openDatabase(
  databaseUrl: string | undefined,
  dataDir: string | null,
  say: (line: string) => void,
  purpose?: Purpose,
): Promise<Database> {
  if (!databaseUrl) return dataDir ? openDataFolder(dataDir, say, purpose) : openTemporary()
  const { openServer } = await import('./db/server')
  const db = await openServer(databaseUrl).catch((error: Error) => {
    throw new StartError(`The database behind DATABASE_URL can't be reached: ${error.message || error.name}`)
  })
  try {
    await prepareServer(db, say, purpose)
    return db
  } catch (error) {
    await db.close()
    throw error
  }
}

const API = /^\/(auth|rest|functions|storage|realtime)\/v1(\/|\?|$)/
const isApi = (url: string) => API.test(url)

function apiOf(
  context: BackendContext,
  realtime: Realtime,
  hasKey: (request: Request) => boolean,
  functionsDir?: string,
): Hono {
  const app = new Hono()
  app.onError((error, c) => replyToError(error, c))
  app.notFound((c) => c.json({ code: 'not_found', message: `Nothing answers at ${c.req.path}` }, 404))

  app.use(
    cors({
      origin: '*',
      exposeHeaders: ['Content-Range', 'X-Total-Count', 'Link', 'Retry-After', 'X-Conversation-Id'],
    }),
  )
  app.use((c, next) => {
    const maxSize = c.req.path.startsWith('/storage/') ? UPLOAD_LIMIT : BODY_LIMIT
    const onError = () => {
      const message = `The request is larger than ${maxSize / 1024 / 1024} MB.`
      return c.json({ code: 'payload_too_large', message, error: message }, 413)
    }
    return bodyLimit({ maxSize, onError })(c, next)
  })
  for (const path of ['/auth/v1/*', '/rest/v1/*', '/realtime/v1/*']) {
    app.use(path, async (c, next) => {
      const fromEmail = c.req.path === '/auth/v1/verify' && c.req.method === 'GET'
      if (!fromEmail && !hasKey(c.req.raw)) {
        throw new HttpError(401, { message: 'Invalid or missing API key' })
      }
      await next()
    })
  }

  app.route('/auth/v1', authRoutes(context))
  app.route('/rest/v1', restRoutes(context))
  app.route('/functions/v1', functionRoutes(context, functionsDir))
  app.route('/realtime/v1', realtime.routes)
  app.route('/storage/v1', documentBucketRoutes(context))
  app.route('/storage/v1', storageRoutes(context))
  return app
}

function replyToError(error: Error, c: Context): Response {
  if (error instanceof HttpError) return c.json(error.body, error.status as ContentfulStatusCode)
  if (isBrokenOff(error)) return c.body(null, 400)
  // The cause may name rows, files or settings, so it goes to the log and the caller gets its number.
  const id = randomUUID().slice(0, 8)
  console.error(`[${id}] ${c.req.method} ${c.req.path}`, error)
  const message = `Something went wrong on the server (error ${id}).`
  return c.json({ code: 'unexpected_failure', message, error: message, error_id: id }, 500)
}

function listen(server: Server, port: number, host: string): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      reject(
        error.code === 'EADDRINUSE'
          ? new StartError(`Port ${port} is in use. Choose another with TILLORA_PORT.`)
          : error,
      )
    })
    server.listen(port, host, resolve)
  })
}

/** Stops a server that may have open web sockets, which by themselves would keep it alive for ever. */
function stopperOf(server: Server): () => Promise<void> {
  const open = new Set<Socket>()
  const answering = new Set<Socket>()
  server.on('connection', (socket: Socket) => {
    open.add(socket)
    socket.once('close', () => open.delete(socket))
  })
  server.on('request', ({ socket }, response) => {
    answering.add(socket)
    response.once('close', () => answering.delete(socket))
  })
  return async () => {
    const closed = new Promise((resolve) => server.close(resolve))
    for (const socket of open) if (!answering.has(socket)) socket.destroy()
    const cut = setTimeout(() => {
      for (const socket of open) socket.destroy()
    }, CLOSE_GRACE_MS)
    await closed
    clearTimeout(cut)
  }
}
