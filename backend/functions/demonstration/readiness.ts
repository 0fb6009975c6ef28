/*
 * Tries out a finished demonstration through the same server functions that staff and tills call,
 * then reads stock and ledger to see whether the sale arrived. The steps build on each other: the
 * sale needs the device that signed in, and the last two checks need the sale. What goes wrong in
 * a step is written into the result instead of being thrown.
 */
import { doorsOf } from '../robot/doors'
import { lineOf, saleItem } from '../robot/till'
import type { AskCall } from '../runtime/define'

/** Whether staff can train there, found out by doing what they will do. */
export interface Readiness {
  passed: boolean
  /**
   * The detail is there only when a step threw; one that merely came out false has none.
   */
  checks: { name: string; passed: boolean; detail?: string }[]
}

/** By it the device is known, and forgotten again. */
export const DEVICE = 'demonstration-check'

/** A server function ends after 30 s. */
const TIME_LIMIT_MS = 20_000

interface Place {
  branchId: string
  terminalId: string
  bookId: string
  product: { id: string; name: string; retail_incl: number; vat_type: 'standard' }
}

type Call = Pick<AskCall<unknown>, 'request' | 'read' | 'backendUrl'>

/** A till signs in and sells one of what is on the shelf, as the caller's people will; then stock and ledger must follow. */
export async function checkReadiness(
  call: Call,
  demonstrationId: string,
  callerId: string,
): Promise<Readiness> {
  const { request, read, backendUrl } = call
  const checks: Readiness['checks'] = []
  const token = request.headers.get('authorization')?.replace(/^Bearer /i, '') ?? ''
  const apiKey = request.headers.get('apikey') ?? token
  // One signal for all calls: the 20 s run from here and are shared, not granted to each.
  const address = { url: backendUrl, apiKey, signal: AbortSignal.timeout(TIME_LIMIT_MS) }
  // The office acts as the caller, with his own token. The till has only the API key and says who
  // it is in the body of its call.
  const office = doorsOf(address, token)
  const till = doorsOf(address, apiKey)

  async function check(name: string, look: () => Promise<boolean>): Promise<boolean> {
    try {
      const passed = await look()
      checks.push({ name, passed })
      return passed
    } catch (error) {
      checks.push({ name, passed: false, detail: error instanceof Error ? error.message : String(error) })
      return false
    }
  }

  // Takes the oldest store and the product it has most of. Without a till or goods the subqueries
  // give null, which the next condition catches.
  const [place] = await read<Place>(
    `select
       branches.id as "branchId", book_id as "bookId",
       (select terminals.id from terminals where branch_id = branches.id limit 1) as "terminalId",
       (select jsonb_build_object('id', products.id, 'name', name, 'retail_incl', retail_incl, 'vat_type', vat_type)
        from products join branch_stock on product_id = products.id and branch_id = branches.id
        where product_type = 'sellable' and quantity > 0 order by quantity desc limit 1) as product
     from branches where customer_id = $1 order by created_at limit 1`,
    [demonstrationId],
  )
  if (!place?.terminalId || !place.product) {
    return { passed: false, checks: [{ name: 'A store has a till and goods', passed: false }] }
  }
  const { branchId, terminalId, bookId, product } = place
  const onShelf = async () => {
    const [stock] = await read<{ quantity: number }>(
      'select quantity from branch_stock where branch_id = $1 and product_id = $2',
      [branchId, product.id],
    )
    // Without a stock row this is NaN, which equals nothing, so the check of the shelf fails.
    return Number(stock?.quantity)
  }

  const signedIn = await check('A till signs in', async () => {
    const { terminal } = await office.call<{ terminal: { username: string; password: string } }>(
      'reset-terminal-password',
      { terminalId },
    )
    const { username, password } = terminal
    await office.call('authenticate-terminal', { username, password, device_id: DEVICE })
    return true
  })
  if (!signedIn) return { passed: false, checks }

  // Must be read before the sale, or there is nothing to compare with.
  const before = await onShelf()
  let saleId = ''
  const item = saleItem({ branchId, terminalId, managerId: callerId }, [lineOf(product, 1)], {
    method: 'card',
    session: null,
  })
  await check('A sale goes through', async () => {
    const terminalAuth = { terminalId, branchId, customerId: demonstrationId, deviceId: DEVICE }
    const sold = await till.call<{ saleId: string }>('sync-terminal-data', {
      action: 'sync_sale',
      terminalAuth,
      // The backend numbers it.
      item: { ...item, sale: { ...item.sale, order_number: undefined } },
    })
    saleId = sold.saleId
    return Boolean(saleId)
  })
  // With 40 on the shelf before, 39 must be left. If the sale failed, 40 are still there and this
  // fails as well.
  await check('Its goods leave the shelf', async () => (await onShelf()) === before - 1)
  await check('The ledger agrees', async () => {
    // Three things must hold: the ledger's equations are equal, nothing waits to be posted, and
    // this very sale has a journal entry.
    const [books] = await read<{ agrees: boolean }>(
      `select
         (select bool_and(is_equal) from internal.ledger_equations($1))
         and not exists (select from internal.unposted_in($1))
         and exists (select from journal_entries where source_module = 'pos_sale' and source_id = $2) as agrees`,
      [bookId, saleId],
    )
    // The query can give null, as bool_and does over no rows; that counts as not agreeing.
    return books?.agrees === true
  })
  return { passed: checks.every(({ passed }) => passed), checks }
}
