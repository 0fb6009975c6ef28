import type { PostgrestError } from '@supabase/supabase-js'
import { backendClient } from '@/core/backendClient'
import type { Database, Tables } from '@/core/database.types'
import {
  type CallOptions,
  callServerFunction,
  type Exactly,
  ServerFunctionError,
} from '@/core/serverFunctions'
import { isCallerRefused } from '@/shared/failures/failures'
import type { z } from '@/shared/zod'
import type * as Actions from '../../backend/functions/sync-terminal-data/actions.list'
import { REGISTRATION_REQUIRED } from './proxyAnswers'
import { getTerminalAuth, noteTerminalProxyError, type TerminalAuth } from './terminalAuth'
import { readTerminalSession } from './terminalSession'

export type ActionName = keyof typeof Actions

/** What an action of the terminal takes and answers, as its own file says it. */
export type ActionFields<Name extends ActionName> = z.input<(typeof Actions)[Name]['fields']>
export type ActionReply<Name extends ActionName> = Awaited<ReturnType<(typeof Actions)[Name]['run']>> & {
  ok: true
}

/** Asks the backend in the name of the terminal. Throws when it refuses or can't be reached. */
export async function askTerminalProxy<Name extends ActionName, Given extends ActionFields<Name>>(
  action: Name,
  terminalAuth: TerminalAuth,
  fields: Exactly<Given, ActionFields<Name>>,
  options: CallOptions = {},
): Promise<ActionReply<Name>> {
  const { branchId, customerId } = terminalAuth
  try {
    return await ask(action, { branchId, customerId, terminalAuth }, fields, options)
  } catch (error) {
    const session = readTerminalSession()
    const isOwn = terminalAuth.terminalId === session?.terminal_id && branchId === session.branch_id
    // A record of what this device was before says nothing about the terminal that it is now.
    if (isOwn) noteTerminalProxyError(error)
    throw error
  }
}

/**
 * Asks in the name of the terminal, or of the person who is signed in where the device has no standing with the
 * backend, or has lost it. Both get the same answers.
 */
export async function askForBranch<Name extends ActionName, Given extends ActionFields<Name>>(
  action: Name,
  branchId: string,
  terminalAuth: TerminalAuth | null,
  fields: Exactly<Given, ActionFields<Name>>,
  options: CallOptions = {},
): Promise<ActionReply<Name>> {
  if (terminalAuth) {
    try {
      return await askTerminalProxy(action, terminalAuth, fields, options)
    } catch (error) {
      const isStranger = error instanceof ServerFunctionError && error.kind === 'identity'
      if (!isStranger || !(await isSignedIn())) throw error
    }
  } else if (!(await isSignedIn())) {
    throw nobodyAsks()
  }
  return ask(action, { branchId, terminalAuth: null }, fields, options)
}

/** A customer waits for most of it. */
const WAITED_AT_TILL_MS = 6000

/**
 * The same for somebody who stands at the till. It goes out although the server has refused the device before: a manager
 * may trust it again by now.
 */
export const askAtTill = <Name extends ActionName, Given extends ActionFields<Name>>(
  action: Name,
  branchId: string,
  fields: Exactly<Given, ActionFields<Name>>,
  options: CallOptions = {},
): Promise<ActionReply<Name>> => {
  const terminalAuth = getTerminalAuth({ branchId, evenIfRefused: true })
  return askForBranch(action, branchId, terminalAuth, fields, { timeoutMs: WAITED_AT_TILL_MS, ...options })
}

/** The one function behind all actions can't say which of them its reply belongs to. */
const ask = <Name extends ActionName>(
  action: Name,
  place: { branchId: string | null; customerId?: string | null; terminalAuth: TerminalAuth | null },
  fields: ActionFields<Name>,
  options: CallOptions,
) =>
  callServerFunction(
    'sync-terminal-data',
    { action, ...place, ...fields },
    { ...options, mustConfirm: true },
  ) as Promise<ActionReply<Name>>

const nobodyAsks = () => new ServerFunctionError(REGISTRATION_REQUIRED, 'identity', 401, {})

type TableOrView = keyof (Database['public']['Tables'] & Database['public']['Views'])

/**
 * Reads one branch's rows of a table for a terminal: in its own name first, then directly for whoever is signed
 * in. The proxy sends all that the terminal may see, so the caller's own filters apply to the result once more.
 */
export async function selectWithProxyFallback<Table extends TableOrView>(
  table: Table,
  branchId: string,
  query: () => PromiseLike<{ data: Tables<Table>[] | null; error: PostgrestError | null }>,
  narrowing: Omit<ActionFields<'fetch_tenant_table'>, 'table'> = {},
): Promise<Tables<Table>[]> {
  const terminalAuth = getTerminalAuth({ branchId })
  let refusal: unknown = null
  if (terminalAuth) {
    try {
      const fallback = `proxy fetch ${table} failed`
      const fields = { ...narrowing, table }
      const { rows } = await askTerminalProxy('fetch_tenant_table', terminalAuth, fields, { fallback })
      return (rows ?? []) as Tables<Table>[]
    } catch (error) {
      refusal = error
    }
  }
  const { data, error } = await query()
  if (error) throw isCallerRefused(error) ? (refusal ?? error) : error
  // Row rules answer a stranger with no rows instead of an error, and "nothing there" would empty his caches.
  if (!data?.length && !(await isSignedIn())) {
    throw refusal ?? nobodyAsks()
  }
  return data ?? []
}

async function isSignedIn(): Promise<boolean> {
  const { data } = await backendClient.auth.getSession()
  return data.session !== null
}
