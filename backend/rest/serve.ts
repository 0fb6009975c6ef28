import { readdirSync, readFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import { cors } from 'hono/cors'
import { jwtVerify, SignJWT } from 'jose'
import { type BackendContext, HttpError } from '../context'
import type { Database } from '../db/database'
import { openEmbedded } from '../db/embedded'
import { ANONYMOUS, type Caller } from '../identity'
import { loadSchema, schemaFiles } from '../schema/load'
import { restRoutes } from './routes'

/** Filters with hundreds of ids make addresses longer than Node's 16 kB. */
const MAX_HEADER_BYTES = 256 * 1024
/**
 * The database works in this thread: after a long statement Node's own 5 seconds have passed, and it would
 * close a connection on which the client is just sending.
 */
export const KEEP_ALIVE_MS = 120_000

export interface RestServer {
  url: string
  db: Database
  /** A token for a role, with further claims such as the user's id as `sub`. */
  token(claims: Record<string, unknown>): Promise<string>
  close(): Promise<void>
}

/**
 * Serves the dialect alone, in memory, over the `.sql` files of a folder: flat, or laid out by domain. Port 0
 * takes a free one.
 */
export async function serveSchema(schemaDir: string, port: number): Promise<RestServer> {
  const db = await openEmbedded()
  await db.exec(readFileSync(join(import.meta.dirname, '../platform/platform.sql'), 'utf8'))
  if (schemaFiles(schemaDir).length > 0) await loadSchema(db, schemaDir)
  else {
    const files = readdirSync(schemaDir).filter((file) => file.endsWith('.sql'))
    for (const file of files.sort()) await db.exec(readFileSync(join(schemaDir, file), 'utf8'))
  }

  let url = ''
  const secret = crypto.getRandomValues(new Uint8Array(32))
  const signToken = (claims: Record<string, unknown>, secondsToLive: number) =>
    new SignJWT(claims)
      .setProtectedHeader({ alg: 'HS256' })
      .setExpirationTime(Math.floor(Date.now() / 1000) + secondsToLive)
      .sign(secret)
  const context: BackendContext = {
    db,
    signToken,
    callerOf: (request) => callerOf(request, secret),
    filesDir: null,
    publicUrl: () => url,
    setting: (name) => process.env[name],
  }
  const app = new Hono()
  app.use(cors({ origin: '*', exposeHeaders: ['Content-Range', 'Preference-Applied'] }))
  app.route('/rest/v1', restRoutes(context))
  const server = serve({
    fetch: app.fetch,
    port,
    hostname: '127.0.0.1',
    serverOptions: { maxHeaderSize: MAX_HEADER_BYTES, keepAliveTimeout: KEEP_ALIVE_MS },
  })
  await new Promise((resolve, reject) => server.once('listening', resolve).once('error', reject))
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    url,
    db,
    token: (claims) => signToken(claims, 24 * 3600),
    async close() {
      await new Promise((resolve) => server.close(resolve))
      await db.close()
    },
  }
}

async function callerOf(request: Request, secret: Uint8Array): Promise<Caller> {
  const token = request.headers.get('authorization')?.replace(/^Bearer /i, '')
  if (!token) return ANONYMOUS
  try {
    const { payload } = await jwtVerify(token, secret, { algorithms: ['HS256'] })
    return { role: payload.role as Caller['role'], userId: payload.sub ?? null, claims: payload }
  } catch (error) {
    throw new HttpError(401, { message: (error as Error).message })
  }
}

if (process.argv[1] === import.meta.filename) {
  const { values } = parseArgs({
    options: { 'schema-dir': { type: 'string' }, port: { type: 'string', default: '5410' } },
  })
  if (!values['schema-dir']) {
    console.error('Usage: npx tsx backend/rest/serve.ts --schema-dir DIR [--port N]')
    process.exit(1)
  }
  const server = await serveSchema(values['schema-dir'], Number(values.port))
  console.log(`Tables and procedures: ${server.url}/rest/v1/`)
  for (const role of ['anon', 'service_role']) console.log(`${role} token: ${await server.token({ role })}`)
}
