/*
 * Opens a dialog on one sale and shows it as a small invoice with its lines, totals and payment
 * status. The dialog reads the sale by its id and tells three cases apart: a sale found, a sale
 * that is gone, and no answer yet. Whoever renders it owns whether it is open, and takes it away
 * when onClose is called.
 */
import { useQuery } from '@tanstack/react-query'
import { dateTime, figure, money } from '@/shared/officeText'
import { Badge } from '@/ui/figures/Badge'
import { State } from '@/ui/figures/State'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { EmptyState } from '@/ui/page/EmptyState'
import { Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { readSalePreview, type SalePreview } from './stockHistory'

/** Of the sale behind a change of stock, without leaving the stock card. */
export function SalePreviewDialog({ id, onClose }: { id: string; onClose: () => void }) {
  // Here undefined means no answer so far, either loading or failed, and null means an answer
  // without a sale. The two must not be merged, or a deleted sale would show the loading skeleton
  // for good.
  const { data, error, refetch } = useQuery({
    queryKey: ['sales', 'preview', id],
    queryFn: () => readSalePreview(id),
  })
  // Open for as long as it is mounted. A request to close calls onClose and changes nothing here,
  // so the parent has to unmount it.
  return (
    <Dialog open onOpenChange={(open) => open || onClose()}>
      <DialogContent aria-describedby={undefined} className="sm:max-w-md">
        <DialogHeader>
          <DialogTitle>Invoice Preview</DialogTitle>
        </DialogHeader>
        <DialogBody>
          {data && <Invoice sale={data} />}
          {data === null && <EmptyState title="Could not load invoice" description="The sale was deleted." />}
          {data === undefined &&
            (error ? (
              <LoadError what="The invoice" error={error} onRetry={refetch} />
            ) : (
              <Skeleton className="h-60" />
            ))}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

/** Imported history says "paid" where a till says "completed". */
const PAID = ['completed', 'paid']

/**
 * Fills gaps in the sale as it goes: without an order number the first eight characters of the id
 * stand in, as in SALE-1a2b3c4d, missing totals show as 0, and customer and table are left out
 * when empty.
 */
function Invoice({ sale }: { sale: SalePreview }) {
  // A sale without a status is treated as unpaid, and like any status outside PAID it gets the
  // state that needs attention now. The comparison is exact, so "Paid" with a capital would not
  // match.
  const isPaid = PAID.includes(sale.payment_status ?? '')
  return (
    <div className="grid gap-4">
      <div>
        <p className="flex items-center gap-2 font-semibold">
          {sale.order_number || `SALE-${sale.id.slice(0, 8)}`}
          {sale.is_historical && <Badge variant="outline">Legacy</Badge>}
        </p>
        <p className="text-muted-foreground">{dateTime(sale.created_at)}</p>
        {sale.customer_name && <p>Customer: {sale.customer_name}</p>}
        {sale.table_number && <p>Table: {sale.table_number}</p>}
      </div>
      <table className="w-full">
        <thead className="border-b text-left text-muted-foreground text-xs">
          <tr>
            <th className="py-1 font-medium">Item</th>
            <th className="py-1 text-right font-medium">Amount</th>
          </tr>
        </thead>
        <tbody className="divide-y divide-hairline">
          {sale.lines.map((line) => (
            <tr key={line.id}>
              <td className="py-1.5">
                {/* As it was sold: "Shirt (Large)". */}
                {line.product_name || line.products?.name || 'Unknown'}
                <span className="block text-muted-foreground text-xs tabular-nums">
                  {figure(line.quantity)} x {money(line.unit_price)}
                </span>
              </td>
              <td className="py-1.5 text-right align-top tabular-nums">{money(line.subtotal)}</td>
            </tr>
          ))}
        </tbody>
      </table>
      <Facts
        className="border-t"
        facts={[
          { label: 'Subtotal', value: money(sale.subtotal ?? 0) },
          { label: 'VAT', value: money(sale.tax_amount ?? 0) },
          { label: 'Total', value: <b>{money(sale.total_amount ?? 0)}</b> },
          { label: 'Payment', value: sale.payment_method?.toUpperCase() ?? 'Unknown' },
          {
            label: 'Status',
            value: <State needs={isPaid ? undefined : 'now'}>{sale.payment_status}</State>,
          },
        ]}
      />
    </div>
  )
}
