import { queryClient } from '@/core/routes/queryClient'
import { counted } from '@/shared/counted'
import { failureText } from '@/shared/failures/failures'
import { STANDARD_VAT_RATE } from '@/shared/prices'
import { type ActionReply, askAtTill } from '@/terminal/terminalProxy'
import { notify } from '@/ui/toast'
import type { NewCartLine } from '../cart/cartLine'
import { addLineToSale } from '../till/addLine'
import { putCartAside } from '../till/holdCart'
import type { Till } from '../till/till'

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

/** Puts the quoted goods in the place of what is on the screen. False when the cart stays as it was. */
export async function loadQuote(till: Till, quote: OpenQuote): Promise<boolean> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return false
  const number = quote.quote_number ?? 'the quote'
  let lines: QuotedLine[]
  try {
    lines = (await askAtTill('load_quote', branchId, { quoteId: quote.id })).lines
  } catch (error) {
    notify.error('Could not recall quote', { description: failureText(error) })
    return false
  } finally {
    void queryClient.invalidateQueries({ queryKey: openQuotes(branchId).queryKey })
  }
  if (!(await putCartAside(till, 'Quote recalled'))) return false
  for (const line of lines) await addLineToSale(till, quotedLine(quote, line))
  notify.success(`Loaded ${counted(lines.length, 'line')} from ${number}`, {
    description: till.read().sale.selectedPatron ? undefined : 'Link a client and complete payment.',
  })
  return true
}
