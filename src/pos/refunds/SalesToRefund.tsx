/*
 * Lists found sales as a table, in the order in which they are given, and hands the tapped one to
 * onChoose. It neither searches nor sorts, and an empty list leaves just the headings. On narrow
 * screens the payment and date columns are hidden, and the date moves under the order number
 * instead, so it shows once at either width.
 */
import { dateTime, day, money } from '@/shared/officeText'
import { sastTimeString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import type { FoundSale } from '../documents/findSales'
import { PaymentMethod } from '../documents/PaymentMethod'
import { AboutSale, BELOW, numberOf, type SaleListActions } from '../documents/SaleFinder'

/** What hand-held tills have no room for beside the rest: there it stands under the number. */
const IF_ROOM = 'max-sm:hidden'

/** The sales that somebody may have brought back. A whole row chooses its sale. */
export function SalesToRefund({
  sales,
  action,
  onChoose,
}: SaleListActions & { sales: readonly FoundSale[] }) {
  // The click handler sits on the row, and the button in the last cell has none: its click bubbles
  // up to the row. The button is what the keyboard can reach, since a plain row takes no focus. A
  // handler on the button as well would call onChoose twice for one tap.
  return (
    <table aria-label="Sales" className="w-full text-left tabular-nums">
      <thead className="sticky top-0 z-1 bg-card text-muted-foreground text-sm">
        <tr className="border-b *:px-1 *:py-1 *:font-normal sm:*:px-2">
          <th>Order #</th>
          <th className="text-right">Amount</th>
          <th className={IF_ROOM}>Payment</th>
          <th className={IF_ROOM}>Date</th>
          <th>
            <span className="sr-only">Select</span>
          </th>
        </tr>
      </thead>
      <tbody>
        {sales.map((sale) => (
          <tr
            key={sale.id}
            className="cursor-pointer border-hairline border-b *:px-1 *:py-2 last:border-b-0 hover:bg-muted sm:*:px-2"
            onClick={() => onChoose(sale)}
          >
            <td>
              <span className="block font-semibold sm:whitespace-nowrap">{numberOf(sale)}</span>
              <span className={BELOW}>
                <span className="sm:hidden">{dateTime(sale.created_at)}</span>
                <AboutSale sale={sale} />
              </span>
            </td>
            <td className="whitespace-nowrap text-right font-semibold">{money(sale.total_amount)}</td>
            <td className={`text-sm ${IF_ROOM}`}>
              <PaymentMethod method={sale.payment_method} />
            </td>
            <td className={`whitespace-nowrap text-sm ${IF_ROOM}`}>
              {day(sale.created_at)}, <br className="lg:hidden" />
              {sastTimeString(sale.created_at)}
            </td>
            <td className="w-0">
              <Button variant="outline" instantTouch={false} aria-label={`Select ${numberOf(sale)}`}>
                {action}
              </Button>
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}
