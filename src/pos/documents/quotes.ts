import { queryClient } from '@/core/routes/queryClient'
import { type ActionReply, askAtTill } from '@/device/terminalProxy'
import type { NewCartLine } from '@/sale/cart/cartLine'
import { DISCOUNT_CAP } from '@/sale/cart/totals'
import { counted } from '@/shared/counted'
import { failureText } from '@/shared/failures/failures'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { STANDARD_VAT_RATE } from '@/shared/prices'
import { notify } from '@/ui/layers/toast'
import { addLineToSale } from '../till/selling/changeLines'
import { isCartInUse, leaveTable, putCartAside } from '../till/selling/holdCart'
import { chooseOrderType } from '../till/selling/saleOperations'
import type { Till } from '../till/till'
import { auditAtTill } from '../till/tillAudit'
import { allowAtTill } from '../till/tillRights'

export type OpenQuote = ActionReply<'list_quotes'>['quotes'][number]
type QuotedLine = ActionReply<'load_quote'>['lines'][number]

export const openQuotes = (branchId: string) => ({
  queryKey: ['open-quotes', branchId],
  queryFn: async () => (await askAtTill('list_quotes', branchId, {})).quotes,
})

/**
 * What was promised, after the line's own discount. The price keeps all its decimals: 1,000 screws for R402.50 would
 * else cost R400.00.
 */
export function quotedLine(quote: Pick<OpenQuote, 'id'>, line: QuotedLine): NewCartLine {
  const quantity = line.quantity || 1
  const hasTotal = line.line_total_excl !== null && line.quantity !== 0
  const net = hasTotal ? line.line_total_excl! / quantity : line.unit_price
  const vatRate = line.vat_rate === null ? STANDARD_VAT_RATE : line.vat_rate / 100
  return {
    productId: line.product_id ?? `quote-${line.id}`,
    name: line.name ?? line.description ?? 'Item',
    price: net * (1 + vatRate),
    fixedPrice: true,
    quoteId: quote.id,
    quantity,
    vatType: vatRate === 0 ? (line.vat_type ?? 'zero_rated') : line.vat_type,
    barcode: line.barcode ?? undefined,
    imageUrl: line.image_url ?? undefined,
    trackingMode: line.tracking_mode ?? 'none',
    kitchenStationId: line.kitchen_station_id,
  }
}

/**
 * What nobody could give at the till by himself, nobody can quote himself either. A backend of an earlier release says neither
 * what stands on the shelf nor who has promised the price.
 */
async function allowQuotedPrices(
  till: Till,
  quote: OpenQuote,
  lines: readonly QuotedLine[],
): Promise<boolean> {
  const given = lines.flatMap((line) => {
    if (line.is_approved !== false || !line.shelf_price) return []
    const { price, quantity = 1, name } = quotedLine(quote, line)
    const isLarge = roundCents(price) < roundCents(line.shelf_price * (1 - DISCOUNT_CAP))
    return isLarge ? [{ name, price, off: (line.shelf_price - price) * quantity }] : []
  })
  const [first] = given
  if (!first) return true
  const more = given.length > 1 ? ` and ${counted(given.length - 1, 'other line')}` : ''
  const allowed = await allowAtTill(till, 'override_max_discount', {
    title: 'Quoted below the cap',
    description: `${first.name} at ${money(first.price)}${more}: more than 20% below the shelf price. Enter a manager PIN to sell at it.`,
  })
  if (!allowed) return false
  auditAtTill(till, {
    actionType: 'discount_above_cap',
    context: 'pos_quote',
    override: allowed,
    extra: {
      total_amount: roundCents(given.reduce((sum, { off }) => sum + off, 0)),
      reason: `Quote ${quote.quote_number ?? ''}`.trim(),
    },
  })
  return true
}

/** Puts the quoted goods in the place of what is on the screen. False when the cart stays as it was. */
export async function loadQuote(till: Till, quote: OpenQuote): Promise<boolean> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return false
  const number = quote.quote_number ?? 'the quote'
  const read = async (isLook: boolean) => {
    try {
      return (await askAtTill('load_quote', branchId, { quoteId: quote.id, isLook })).lines
    } catch (error) {
      notify.error('Could not recall quote', { description: failureText(error) })
      return null
    } finally {
      void queryClient.invalidateQueries({ queryKey: openQuotes(branchId).queryKey })
    }
  }
  const promised = await read(true)
  if (!promised || !(await allowQuotedPrices(till, quote, promised))) return false
  const wasAtTable = till.read().sale.selectedTable !== null && isCartInUse(till)
  if (!(await putCartAside(till, 'Quote recalled'))) return false
  if (wasAtTable) {
    // The order that was put aside is the table's, and its guests would else be billed for the quote too.
    leaveTable(till)
    chooseOrderType(till, 'takeaway')
  }
  // Only now is it accepted: a manager who was asked may have refused its prices.
  const lines = await read(false)
  if (!lines) return false
  for (const line of lines) await addLineToSale(till, quotedLine(quote, line))
  const next = till.read().sale.selectedPatron ? 'complete payment' : 'link a client and complete payment'
  notify.success(`Loaded ${counted(lines.length, 'line')} from ${number}`, {
    description: `Quote ${number} loaded — ${next}.`,
  })
  return true
}
