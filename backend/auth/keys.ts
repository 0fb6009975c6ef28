import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import { existsSync, linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { errors, jwtVerify, SignJWT } from 'jose'
import { HttpError } from '../context'
import { ANONYMOUS, type Caller, SERVER } from '../identity'

export interface Keys {
  /** Signs the access tokens. */
  tokenSecret: string
  /** Passes every row rule: for server functions and administration only. */
  serviceKey: string
}

export function makeKeys(): Keys {
  return {
    tokenSecret: randomBytes(32).toString('base64url'),
    serviceKey: `service-${randomBytes(24).toString('base64url')}`,
  }
}

/** What a file holds, readable by its owner only. Of several processes that start together one makes it, for all. */
export function keptIn<Content>(file: string, make: () => Content): Content {
  if (!existsSync(file)) {
    const draft = `${file}.new-${process.pid}`
    writeFileSync(draft, JSON.stringify(make(), null, 2), { mode: 0o600 })
    try {
      linkSync(draft, file)
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    } finally {
      rmSync(draft)
    }
  }
  return JSON.parse(readFileSync(file, 'utf8')) as Content
}

/** The keys of a data folder, made at its first start. */
export function keysOf(dataDir: string): Keys {
  mkdirSync(dataDir, { recursive: true })
  return keptIn(join(dataDir, 'keys.json'), makeKeys)
}

/** Under it the secrets of other services are stored. It follows from the folder's own, so a backup of both opens them. */
export const sealingKeyOf = ({ tokenSecret }: Keys): string =>
  createHash('sha256').update(`sealing ${tokenSecret}`).digest('hex')

const ISSUER = 'tillora'
const MOST_REMEMBERED = 1000

function refusal(message: string): HttpError {
  return new HttpError(401, { code: 'PGRST301', message, details: null, hint: null })
}

function sameText(a: string, b: string): boolean {
  const digest = (text: string) => createHash('sha256').update(text).digest()
  return timingSafeEqual(digest(a), digest(b))
}

/** Signs tokens, and tells who sends a request by the token or key that it carries. */
export function identify({ tokenSecret, serviceKey }: Keys, anonKey: string) {
  const secret = new TextEncoder().encode(tokenSecret)

  // A signature stays good for ever and a token's own times don't, so only the first is remembered.
  const checked = new Map<string, Caller>()

  async function callerOfToken(token: string): Promise<Caller> {
    if (token === anonKey) return ANONYMOUS
    const known = checked.get(token)
    if (known && Number(known.claims.exp) > Math.floor(Date.now() / 1000)) return known
    checked.delete(token)
    if (sameText(token, serviceKey)) return SERVER
    try {
      const { payload } = await jwtVerify(token, secret, { algorithms: ['HS256'], issuer: ISSUER })
      const role = payload.role === 'authenticated' ? 'authenticated' : 'anon'
      const caller: Caller = { role, userId: payload.sub ?? null, claims: { ...payload, role } }
      if (payload.exp !== undefined) {
        // A map keeps the order of insertion: the oldest goes.
        if (checked.size >= MOST_REMEMBERED) checked.delete(checked.keys().next().value!)
        checked.set(token, caller)
      }
      return caller
    } catch (error) {
      throw refusal(error instanceof errors.JWTExpired ? 'JWT expired' : 'JWT invalid')
    }
  }

  return {
    signToken: (claims: Record<string, unknown>, secondsToLive: number) =>
      new SignJWT(claims)
        .setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
        .setIssuer(ISSUER)
        .setIssuedAt()
        .setExpirationTime(Math.floor(Date.now() / 1000) + secondsToLive)
        .sign(secret),

    /** The library sends its key as the bearer while nobody is signed in; a plain link carries no header at all. */
    async callerOf(request: Request): Promise<Caller> {
      const bearer = /^Bearer +(.+)$/i.exec(request.headers.get('authorization') ?? '')?.[1]
      const token = bearer?.trim() || request.headers.get('apikey')
      return token ? callerOfToken(token) : ANONYMOUS
    },

    /** Whether a request carries one of the deployment's two keys, as the hosted service demands. */
    hasKey(request: Request): boolean {
      const key = request.headers.get('apikey') ?? new URL(request.url).searchParams.get('apikey')
      return key !== null && (key === anonKey || sameText(key, serviceKey))
    },
  }
}
