import type { z } from 'zod'
import { wellFormed } from '../../../src/shared/wellFormed'
import { changeAccount, createAccount, deleteAccount, findAccount } from '../../auth/accounts'
import { inviteAccount, mailRecoveryLink, pageOf } from '../../auth/emailLinks'
import { newSignInToken } from '../../auth/oneTimeTokens'
import { type BackendContext, HttpError } from '../../context'
import { isDatabaseError, type Sql } from '../../db/database'
import { ANONYMOUS, type Caller, hasEnded, owesCode } from '../../identity'
import { queueEmail, queueSms } from '../../outbox'
import { signedAddress } from '../../storage/sign'
import { readStoredPart, removeFolder, storePublicFile } from '../../storage/store'
import { type Access, type FunctionCall, Refusal, type ServerFunction } from './define'
import { tooBusy } from './refusalOf'

/** The embedded database serves nobody else meanwhile, so a function that hangs must not hold it for ever. */
const TIME_LIMIT_MS = 30_000

/** Two tills may each wait for what the other holds. The database then undoes one call whole, and it begins again. */
const isUndone = (error: unknown) => isDatabaseError(error) && error.code.startsWith('40')
const ATTEMPTS = 3

/** Nobody types the character with the number 0, so it is no fault of the server that looks for causes. */
const UNKNOWN_CHARACTER = ['22021', '22P05']

export interface Call {
  request: Request
  path: string
  address: string
}

/** Runs one server function in one transaction and answers its reply. */
export async function runFunction(
  context: BackendContext,
  definition: ServerFunction,
  { request, path, address }: Call,
): Promise<Response> {
  const caller = await callerFor(context, definition.access, request)
  // The body is read before the transaction begins: a slow line must not hold the database.
  const body = await request.arrayBuffer()
  const given = inputOf(request, body)
  let answer: unknown
  try {
    answer = await askFirst(context, definition, { caller, given, request, address })
  } catch (error) {
    const refusal = error instanceof HttpError ? undefined : refusalOf(error)
    if (!refusal) throw error
    return refusal
  }

  const work = async (sql: Sql): Promise<Response> => {
    await actFor(sql, caller)
    await checkRole(sql, caller, definition.access)
    await sql.query('savepoint kept')
    try {
      const input = definition.input.safeParse(given)
      if (!input.success) throw new Refusal(input.error.issues.map(textOf).join('; '))
      const reply = await withinTime(
        definition.run({
          input: input.data,
          request: withBody(request, body),
          path,
          sql,
          caller,
          address,
          ...servicesOf(context, sql),
          pageUrl: (page) => pageOf(context, page).href,
          signToken: context.signToken,
          signFile: async (...file) => `/storage/v1${await signedAddress(context, ...file)}`,
          storeFile: async (...file) => `/storage/v1${await storePublicFile(context, sql, caller, ...file)}`,
          removeFolder: (...folder) => removeFolder(context, sql, ...folder),
          setting: context.setting,
          answer,
          afterwards: async (write) => void (await context.db.transaction(write)),
        }),
      )
      // Fails when a statement's error was swallowed: nothing would be saved although the reply says so.
      await sql.query('release savepoint kept')
      if (caller.userId) await sql.query('select internal.note_address($1)', [address])
      return reply instanceof Response ? reply : Response.json(reply)
    } catch (error) {
      const refusal = refusalOf(error)
      if (!refusal) throw error
      await sql.query('rollback to savepoint kept')
      return refusal
    }
  }
  for (let attempt = 1; ; attempt++) {
    try {
      return await context.db.transaction(work)
    } catch (error) {
      if (!isUndone(error)) throw error
      if (attempt === ATTEMPTS) return refusalOf(tooBusy())!
    }
  }
}

/** Row rules don't apply here, but triggers and procedures still learn who acts. */
const actFor = (sql: Sql, caller: Caller) =>
  sql.query(`select set_config('request.jwt.claims', $1, true)`, [
    JSON.stringify({ ...caller.claims, role: 'service_role' }),
  ])

async function askFirst(
  context: BackendContext,
  { access, ask, input }: ServerFunction,
  call: { caller: Caller; given: unknown; request: Request; address: string },
): Promise<unknown> {
  const { caller, given, request, address } = call
  const checked = ask && input.safeParse(given)
  // What is wrong with the input is said in one place, with the reply.
  if (!checked?.success) return undefined
  await checkRole(context.db, caller, access)
  const inTransaction = <Result>(work: (call: { sql: Sql; caller: Caller }) => Promise<Result>) =>
    context.db.transaction(async (sql) => {
      await actFor(sql, caller)
      return work({ sql, caller })
    })
  const read = <Row>(text: string, params?: readonly unknown[]) =>
    inTransaction(async ({ sql }) => (await sql.query<Row>(text, params)).rows)
  const { setting, publicUrl } = context
  return ask!({
    input: checked.data,
    request,
    address,
    setting,
    read,
    inTransaction,
    readFile: (...part) => readStoredPart(context, ...part),
    backendUrl: publicUrl(),
  })
}

/** What anyone may call also answers a device whose session has ended, or whose person owes a code. */
async function callerFor(context: BackendContext, access: Access, request: Request): Promise<Caller> {
  const caller = await context.callerOf(request).catch((error) => {
    if (access === 'anyone' && error instanceof HttpError) return ANONYMOUS
    throw error
  })
  const isGone = await hasEnded(context.db, caller)
  if (access !== 'anyone' && (caller.role === 'anon' || isGone)) {
    throw new HttpError(401, { error: 'Please sign in first.', message: 'Please sign in first.' })
  }
  if (isGone) return ANONYMOUS
  if (access === 'arriving' || !(await owesCode(context.db, caller))) return caller
  if (access === 'anyone') return ANONYMOUS
  const text = 'Please enter the code that was sent to your phone first.'
  throw new HttpError(403, { error: text, message: text })
}

async function checkRole(sql: Sql, caller: Caller, access: Access): Promise<void> {
  if (typeof access === 'string' || caller.role === 'service_role') return
  const { rows } = await sql.query('select from user_roles where user_id = $1 and role = any ($2)', [
    caller.userId,
    access.roles,
  ])
  if (!rows.length) {
    const text = 'You do not have the right to do this.'
    throw new HttpError(403, { error: text, message: text })
  }
}

/** The library sends JSON; a page that closes sends the same as plain text. */
function inputOf(request: Request, body: ArrayBuffer): unknown {
  if (request.method === 'GET' || request.method === 'HEAD') {
    return Object.fromEntries(new URL(request.url).searchParams)
  }
  const type = request.headers.get('content-type') ?? ''
  if (body.byteLength === 0 || (type && !/json|text\/plain/.test(type))) return {}
  try {
    const text = new TextDecoder('utf-8', { fatal: true }).decode(body)
    const mayBeHalf = /\\u[dD][89a-fA-F]/.test(text)
    return JSON.parse(
      text,
      mayBeHalf ? (_, value) => (typeof value === 'string' ? wellFormed(value) : value) : undefined,
    )
  } catch {
    if (type.includes('text/plain')) return {}
    throw new HttpError(400, { error: 'The request body is not valid JSON.' })
  }
}

const textOf = ({ path, message }: z.core.$ZodIssue) =>
  path.length ? `${path.join('.')}: ${message}` : message

function withBody(request: Request, body: ArrayBuffer): Request {
  const { url, method, headers } = request
  return new Request(url, { method, headers, body: body.byteLength ? body : null })
}

function servicesOf(
  context: BackendContext,
  sql: Sql,
): Pick<FunctionCall<unknown>, 'accounts' | 'sendEmail' | 'sendSms' | 'keep'> {
  return {
    accounts: {
      find: (by, value) => findAccount(sql, by, value),
      create: (change) => createAccount(sql, change),
      change: (id, change) => changeAccount(sql, id, change),
      invite: (invited) => inviteAccount(context, sql, invited),
      signInToken: (id) => newSignInToken(sql, id),
      mailNewPassword: (account) => mailRecoveryLink(context, sql, account, '/reset-password'),
      remove: (id) => deleteAccount(sql, id),
    },
    sendEmail: async (message) => void (await queueEmail(sql, message)),
    sendSms: (message) => queueSms(sql, message),
    async keep() {
      await sql.query('release savepoint kept')
      await sql.query('savepoint kept')
    },
  }
}

function refusalOf(error: unknown): Response | undefined {
  if (error instanceof Refusal) {
    const { message, more, status } = error
    return Response.json({ ok: false, success: false, error: message, ...more }, { status })
  }
  // The accounts refuse in the sign-in dialect, with a text that the caller may read.
  if (error instanceof HttpError && error.status < 500) {
    return Response.json({ ok: false, success: false, error: error.message, code: error.body.error_code })
  }
  // He was blocked while he asked.
  if (isDatabaseError(error) && error.hint === 'account_blocked') {
    return Response.json({ ok: false, success: false, error: 'This account is blocked.' })
  }
  if (isDatabaseError(error) && UNKNOWN_CHARACTER.includes(error.code)) {
    const text = 'The request holds a character that cannot be stored.'
    return Response.json({ ok: false, success: false, error: text }, { status: 400 })
  }
}

async function withinTime<T>(work: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(`No reply within ${TIME_LIMIT_MS / 1000} s`)), TIME_LIMIT_MS)
  })
  try {
    return await Promise.race([work, limit])
  } finally {
    clearTimeout(timer)
  }
}
