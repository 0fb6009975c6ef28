import { ServerFunctionError } from '@/core/serverFunctions'
import type { QueuedSale } from '@/device/queue/queueRecords'
import { isUnanswered, REQUEST_LIMIT_MS } from '@/device/queue/uploadErrors'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch } from '@/device/terminalProxy'
import { tellOfArrival } from './arrivalNews'

/** Null for a sale that the backend holds whole, else why it doesn't. */
export type SaleOutcome = Error | null

const OPTIONS = { fallback: 'Trusted terminal sale sync failed', timeoutMs: REQUEST_LIMIT_MS }

/** Sales can share a request when the same terminal made them. */
export const isOfSameTerminal = (one: QueuedSale, other: QueuedSale) =>
  one.sale.terminal_id === other.sale.terminal_id && one.sale.branch_id === other.sale.branch_id

/**
 * Sends sales of one terminal and answers for each, in their order. The backend takes each whole or not at all, and
 * knows it again. Throws when the request as a whole came to nothing.
 */
export async function sendSales(sales: QueuedSale[]): Promise<SaleOutcome[]> {
  const { branch_id: branchId, terminal_id: terminalId } = sales[0]!.sale
  const terminalAuth = getTerminalAuth({ madeAt: { terminalId, branchId } })
  try {
    const { results } = await askForBranch('sync_sales', branchId, terminalAuth, { items: sales }, OPTIONS)
    const byId = new Map(results.map((result) => [result.client_sale_id, result]))
    return sales.map((sale) => {
      const result = byId.get(sale.client_sale_id)
      if (result?.ok) {
        tellOfArrival(sale, result)
        return null
      }
      return new ServerFunctionError(result?.error ?? OPTIONS.fallback, 'refused', 200, { ...result })
    })
  } catch (error) {
    if (!terminalAuth && isStranger(error)) throw new ServerFunctionError(TRUST_MISSING, 'identity', 401, {})
    if (!isUnknownAction(error)) throw error
  }
  return oneByOne(sales, async (item) => {
    tellOfArrival(
      item,
      await askForBranch('sync_sale', branchId, terminalAuth, { terminalId, item }, OPTIONS),
    )
  })
}

const TRUST_MISSING =
  'Terminal trust missing — sign in to this terminal online once, then run Complete Sync again'

const isStranger = (error: unknown) => error instanceof ServerFunctionError && error.kind === 'identity'

/** A backend of an earlier release takes one sale at a time. */
const isUnknownAction = (error: unknown) =>
  error instanceof ServerFunctionError &&
  (error.reply.code === 'UNKNOWN_ACTION' || /unknown action/i.test(error.message))

async function oneByOne(
  sales: QueuedSale[],
  send: (sale: QueuedSale) => Promise<void>,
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
