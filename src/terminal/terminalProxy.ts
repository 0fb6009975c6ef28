import type { PostgrestError } from '@supabase/supabase-js'
import { backendClient } from '@/core/backendClient'
import type { Database, Tables } from '@/core/database.types'
import { isAuthOrRlsError } from '@/core/rightsError'
import { type CallOptions, callServerFunction } from '@/core/serverFunctions'
import { getTerminalAuth, noteTerminalProxyError, type TerminalAuth } from './terminalAuth'
import { readTerminalSession } from './terminalSession'

/** Asks the backend in the name of the terminal. Throws when it refuses or can't be reached. */
export async function askTerminalProxy<Reply = Record<string, unknown>>(
  action: string,
  terminalAuth: TerminalAuth,
  fields: Record<string, unknown> = {},
  options: CallOptions = {},
): Promise<Reply> {
  const { branchId, customerId } = terminalAuth
  const body = { action, branchId, customerId, terminalAuth, ...fields }
  try {
    return await callServerFunction<Reply>('sync-terminal-data', body, options)
  } catch (error) {
    // A record of a terminal that this device was before says nothing about the one it is now.
    if (terminalAuth.terminalId === readTerminalSession()?.terminal_id) noteTerminalProxyError(error)
    throw error
  }
}

type TableOrView = keyof (Database['public']['Tables'] & Database['public']['Views'])

/**
 * Reads one branch's rows of a table for a terminal: in its own name first, then directly for whoever is signed
 * in. The proxy sends all that the terminal may see, so the caller's own filters apply to the result once more.
 */
export async function selectWithProxyFallback<Table extends TableOrView>(
  table: Table,
  branchId: string,
  query: () => PromiseLike<{ data: Tables<Table>[] | null; error: PostgrestError | null }>,
  narrowing: Record<string, unknown> = {},
): Promise<Tables<Table>[]> {
  const terminalAuth = getTerminalAuth({ branchId })
  let refusal: unknown = null
  if (terminalAuth) {
    try {
      const fields = { ...narrowing, table }
      const fallback = `proxy fetch ${table} failed`
      const { rows } = await askTerminalProxy<{ rows?: Tables<Table>[] }>(
        'fetch_tenant_table',
        terminalAuth,
        fields,
        { fallback },
      )
      return rows ?? []
    } catch (error) {
      refusal = error
    }
  }
  const { data, error } = await query()
  if (error) throw isAuthOrRlsError(error) ? (refusal ?? error) : error
  // Row rules answer a stranger with no rows instead of an error, and "nothing there" would empty his caches.
  if (!data?.length && !(await isSignedIn())) {
    throw refusal ?? new Error('Nobody is signed in, and this terminal is not registered')
  }
  return data ?? []
}

async function isSignedIn(): Promise<boolean> {
  const { data } = await backendClient.auth.getSession()
  return data.session !== null
}
