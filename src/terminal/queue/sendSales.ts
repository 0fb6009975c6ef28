import { backendClient } from '@/core/backendClient'
import { ServerFunctionError } from '@/core/serverFunctions'
import type { ActionReply } from '../proxy/actions'
import { getTerminalAuth, isTerminalProxyTrustRevoked, type TerminalAuth } from '../terminalAuth'
import { askTerminalProxy } from '../terminalProxy'
import { writeSaleDirectly } from './directSale'
import type { QueuedSale } from './queueRecords'
import { isNoConnection, isProxyEligibleSyncError, isUnanswered, REQUEST_LIMIT_MS } from './uploadErrors'

const TRUST_MISSING =
  'Terminal trust missing — sign in to this terminal online once, then run Complete Sync again'

/** Null for a sale that the backend holds whole, else why it doesn't. */
export type SaleOutcome = Error | null

const terminalOf = ({ sale }: QueuedSale) =>
  getTerminalAuth({ madeAt: { terminalId: sale.terminal_id, branchId: sale.branch_id } })

/** Sales can share a request when the same terminal made them. */
export const isOfSameTerminal = (one: QueuedSale, other: QueuedSale) =>
  one.sale.terminal_id === other.sale.terminal_id && one.sale.branch_id === other.sale.branch_id

/**
 * Sends sales of one terminal and answers for each, in their order. The terminal's own function takes them in one
 * request, each whole or not at all. Where the device has no standing with it, whoever is signed in writes the
 * tables. Throws when the request as a whole came to nothing.
 */
export async function sendSales(sales: QueuedSale[]): Promise<SaleOutcome[]> {
  const { data } = await backendClient.auth.getSession()
  const isSignedIn = data.session !== null
  const terminalAuth = terminalOf(sales[0]!)
  if (terminalAuth && !(isSignedIn && isTerminalProxyTrustRevoked())) {
    try {
      return await sendAsTerminal(terminalAuth, sales)
    } catch (error) {
      if (!isSignedIn || isNoConnection(error) || !isProxyEligibleSyncError(error)) throw error
    }
  }
  if (!isSignedIn) throw new Error(TRUST_MISSING)
  return sendAsPerson(sales)
}

async function sendAsTerminal(terminalAuth: TerminalAuth, sales: QueuedSale[]): Promise<SaleOutcome[]> {
  const options = { fallback: 'Trusted terminal sale sync failed', timeoutMs: REQUEST_LIMIT_MS }
  try {
    const { results } = await askTerminalProxy<ActionReply<'sync_sales'>>(
      'sync_sales',
      terminalAuth,
      { items: sales },
      options,
    )
    const byId = new Map(results.map((result) => [result.client_sale_id, result]))
    return sales.map(({ client_sale_id }) => {
      const result = byId.get(client_sale_id)
      if (result?.ok) return null
      return new ServerFunctionError(result?.error ?? options.fallback, 'refused', 200, { ...result })
    })
  } catch (error) {
    if (!isUnknownAction(error)) throw error
  }
  return oneByOne(sales, async (sale) => {
    await askTerminalProxy('sync_sale', terminalAuth, { item: sale }, options)
  })
}

/** A backend of an earlier release takes one sale at a time. */
const isUnknownAction = (error: unknown) =>
  error instanceof ServerFunctionError &&
  (error.reply.code === 'UNKNOWN_ACTION' || /unknown action/i.test(error.message))

const sendAsPerson = (sales: QueuedSale[]) => oneByOne(sales, writeSaleDirectly)

async function oneByOne(
  sales: QueuedSale[],
  send: (sale: QueuedSale) => Promise<unknown>,
): Promise<SaleOutcome[]> {
  const outcomes: SaleOutcome[] = []
  for (const sale of sales) {
    const outcome = await send(sale).then(
      () => null,
      (error: Error) => error,
    )
    outcomes.push(outcome)
    // Without a line each of the others would wait for its time limit.
    if (isUnanswered(outcome)) break
  }
  return sales.map((_, at) => (at < outcomes.length ? outcomes[at]! : outcomes.at(-1)!))
}
