import type { z } from '@/shared/zod'
import type { ServerFunctions } from '../../backend/functions/functions.list'
import { backendClient } from './backendClient'
import { noteRefusal } from './refusals'

export type FunctionName = keyof ServerFunctions

/** What a server function asks for, as its own file says it. */
export type FunctionInput<Name extends FunctionName> = z.input<ServerFunctions[Name]['input']>

type KeysOf<Known> = Known extends unknown ? keyof Known : never

/** A field that the other side doesn't know would be dropped there without a word, so whoever passes one is told here. */
export type Exactly<Given, Known> = Given & { [Key in Exclude<keyof Given, KeysOf<Known>>]: never }

type Answer<Name extends FunctionName> = Exclude<Awaited<ReturnType<ServerFunctions[Name]['run']>>, Response>

/** What it answers when it doesn't refuse. A backend may be a release older, and then lack what was added since. */
export type FunctionReply<Name extends FunctionName> = [Answer<Name>] extends [never] ? unknown : Answer<Name>

/**
 * Why a server function gave no result:
 * - `refused`: it answered, and the answer is no. Asking again changes nothing.
 * - `identity`: it doesn't accept who asks.
 * - `connection`: no reply, or one from a server in trouble. The same request may succeed later.
 */
export type FailureKind = 'refused' | 'identity' | 'connection'

export class ServerFunctionError extends Error {
  override readonly name = 'ServerFunctionError'

  constructor(
    message: string,
    readonly kind: FailureKind,
    readonly status: number | null,
    /** The whole reply, for callers that read more than its text, such as a `code` or a balance. */
    readonly reply: Record<string, unknown>,
  ) {
    super(message)
  }
}

export interface CallOptions {
  timeoutMs?: number
  /** Shown when the failure brings no text of its own. */
  fallback?: string
  /**
   * For replies by which a device forgets or replaces what it has: they must say that all went well. The sign-in page
   * of a guest network and a gateway in trouble answer with status 200 too.
   */
  mustConfirm?: boolean
  /** Calls for somebody else than the person for whom the application works. */
  client?: typeof backendClient
}

/**
 * Calls a server function and returns its reply. Throws a `ServerFunctionError` also for a refusal that came
 * with status 200, so that no caller takes a "no" for success.
 */
export async function callServerFunction<Name extends FunctionName, Given extends FunctionInput<Name>>(
  name: Name,
  body: Exactly<Given, FunctionInput<Name>>,
  {
    timeoutMs,
    fallback = 'The server could not do this',
    mustConfirm = false,
    client = backendClient,
  }: CallOptions = {},
): Promise<FunctionReply<Name>> {
  const { data, error } = await client.functions.invoke(name, { body, timeout: timeoutMs })
  if (!error) {
    const reply = asRecord(data)
    if (isRefusal(reply)) {
      noteRefusal()
      throw new ServerFunctionError(textOf(reply) ?? fallback, 'refused', 200, reply)
    }
    if (mustConfirm && !isConfirmed(reply)) {
      throw new ServerFunctionError('The server could not be reached', 'connection', 200, reply)
    }
    return data
  }
  const response = error.context instanceof Response ? error.context : null
  if (!response) {
    // The browser's own words for it are "signal is aborted without reason".
    const message = /abort/i.test(error.message) ? 'The server timed out' : error.message || fallback
    throw new ServerFunctionError(message, 'connection', null, {})
  }
  const text = await response.text().catch(() => '')
  const reply = asRecord(parse(text))
  // A gateway in trouble answers with a page of its own: nothing to show anybody.
  const plainText = text && !/^\s*[<{]/.test(text) ? text : null
  const message = textOf(reply) ?? plainText ?? fallback
  throw new ServerFunctionError(message, kindOf(response.status), response.status, reply)
}

const isConfirmed = (reply: Record<string, unknown>) => reply.ok === true || reply.success === true

function isRefusal(reply: Record<string, unknown>): boolean {
  if (reply.ok === false || reply.success === false) return true
  return !isConfirmed(reply) && typeof reply.error === 'string' && reply.error !== ''
}

function kindOf(status: number): FailureKind {
  if (status === 401 || status === 403) return 'identity'
  return status >= 500 ? 'connection' : 'refused'
}

function textOf(reply: Record<string, unknown>): string | null {
  for (const text of [reply.error, reply.message]) if (typeof text === 'string' && text) return text
  return null
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

function asRecord(value: unknown): Record<string, unknown> {
  return value && typeof value === 'object' && !Array.isArray(value) ? (value as Record<string, unknown>) : {}
}
