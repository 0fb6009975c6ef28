/*
 * Draws one invoice or credit note as a row that opens to show its facts and items, with buttons
 * to correct the payment type and to print. The row works from the document it is given; the items
 * are fetched by Details, which is mounted only while the row is open. Both buttons act on the
 * document's sale, which a credit note lacks until it is paid out.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronDown, ChevronRight, Pencil, Printer } from 'lucide-react'
import { useState } from 'react'
import { dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { State } from '@/ui/figures/State'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useTill } from '../till/useTill'
import { PaymentMethod } from './PaymentMethod'
import { type RecallDocument, readLines } from './recallDocuments'
import { reprintDocument } from './reprint'

interface RowProps {
  /**
   * Passed through to Details, which needs it to read the items.
   */
  branchId: string
  document: RecallDocument
}

export function RecallDocumentRow({ branchId, document }: RowProps) {
  const till = useTill()
  // Kept per row, so several rows can stand open at once.
  const [isOpen, setOpen] = useState(false)
  const [isPrinting, setPrinting] = useState(false)
  // The sale is missing for a credit note that hasn't been paid out. That one absence shows "Not
  // paid out" and disables both buttons.
  const { type, number, amount, date, paymentMethod, sale } = document
  // Where this is false the markup reads document.sale without a check, as an invoice comes with
  // its sale.
  const isCredit = type === 'credit'
  // Shared by the two icon buttons. Without "as const" the values would widen to plain strings and
  // might no longer fit the button's props.
  const key = { variant: 'outline', size: 'icon', instantTouch: false } as const
  // The "sale!" holds because the print button is disabled without a sale. The finally enables the
  // button again after a failed print as well. Correcting relies on the same kind of guard: a
  // missing sale has no payment_status, which isn't 'completed', so that button is disabled too.
  const print = () => {
    setPrinting(true)
    void reprintDocument(till, sale!).finally(() => setPrinting(false))
  }
  return (
    <li className="border-hairline border-b last:border-b-0">
      <div className="flex items-center gap-1 py-1">
        <button
          type="button"
          aria-expanded={isOpen}
          className="pressable focus-ring flex min-h-15 min-w-0 flex-1 items-center gap-2 rounded-md px-1 text-left hover:bg-muted"
          onClick={() => setOpen(!isOpen)}
        >
          {isOpen ? (
            <ChevronDown className="size-5 shrink-0" />
          ) : (
            <ChevronRight className="size-5 shrink-0" />
          )}
          <Badge variant="secondary">{isCredit ? 'CR' : 'INV'}</Badge>
          <span className="min-w-0 flex-1">
            <span className="block truncate font-semibold">{number}</span>
            <span className="flex gap-x-2 text-muted-foreground text-sm tabular-nums">
              {dateTime(date)}
              <PaymentMethod method={paymentMethod} />
              {!isCredit && <span className="truncate max-sm:hidden">{document.sale.customer_name}</span>}
              {!sale && <State needs="soon">Not paid out</State>}
              {sale?.payment_status === 'voided' && <State>Voided</State>}
              {sale?.payment_status === 'queued' && <State needs="soon">Not sent yet</State>}
            </span>
          </span>
          <span className={cn('font-semibold text-lg tabular-nums', isCredit && 'text-destructive')}>
            {money(amount)}
          </span>
        </button>
        <Button
          {...key}
          title="Correct payment type"
          aria-label={`Correct payment type of ${number}`}
          // Until it is sent there is nothing to correct, and a void has given its money back.
          disabled={sale?.payment_status !== 'completed'}
          onClick={() => void till.ask('paymentType', sale!)}
        >
          <Pencil className="size-5!" />
        </Button>
        <Button {...key} aria-label={`Print ${number}`} disabled={!sale || isPrinting} onClick={print}>
          <Printer className="size-5!" />
        </Button>
      </div>
      {isOpen && <Details branchId={branchId} document={document} />}
    </li>
  )
}

/**
 * Pairs of label and value in the order they are shown. Details leaves out a pair whose value is
 * null, undefined or empty, so null here means "don't show", while a dash keeps the label in
 * sight. Labels must differ within one list, as they serve as React keys.
 */
function factsOf(document: RecallDocument): [label: string, value: string | null | undefined][] {
  if (document.type === 'credit') {
    // "Paid out with" has no dash to fall back on, so it is absent until a sale has paid the
    // credit note out. The other three facts stay visible even when unknown.
    const { refund, sale, paymentMethod } = document
    return [
      ['Original Invoice', refund?.order_number ?? '—'],
      ['Reason', refund?.reason ?? '—'],
      ['Method', paymentMethod ?? '—'],
      ['Paid out with', sale?.order_number],
    ]
  }
  const { subtotal, tax_amount, discount_amount, tip_amount, table_number, customer_name } = document.sale
  // These three belong together: they tell what a credit note took off the invoice and what was
  // paid.
  const { credited, credit_note, total_amount } = document.sale
  // With 50 credited, the first entry shows the credit note's number and minus 50, and "Paid"
  // shows total_amount. With nothing credited both are null and drop out. A tip of zero is left
  // out as well, since it is tested before it is formatted; subtotal, VAT and discount are
  // formatted whatever they are.
  return [
    ['Less credit note', credited ? `${credit_note ?? ''} ${money(-credited)}` : null],
    ['Paid', credited ? money(total_amount) : null],
    ['Subtotal', money(subtotal)],
    ['VAT', money(tax_amount)],
    ['Discount', money(discount_amount)],
    ['Tip', tip_amount ? money(tip_amount) : null],
    ['Table', table_number],
    ['Customer', customer_name],
  ]
}

function Details({ branchId, document }: RowProps) {
  // Leads to four views: an error with a retry, a skeleton while neither lines nor error are
  // there, "No items" for an empty array, and otherwise the table.
  const {
    data: lines,
    error,
    refetch,
  } = useQuery({
    queryKey: ['sale-lines', document.type, document.id],
    // The key above includes the type, so an invoice and a credit note with the same id don't
    // share cached lines. With retry off, a failure shows at once and the user decides when to ask
    // again.
    queryFn: () => readLines(branchId, document),
    retry: false,
  })
  return (
    <div className="grid gap-3 pb-4 pl-8">
      <dl className="flex flex-wrap gap-x-8 gap-y-2 tabular-nums">
        {factsOf(document).map(
          ([label, value]) =>
            value && (
              <div key={label}>
                <dt className="text-muted-foreground text-sm">{label}</dt>
                <dd>{value}</dd>
              </div>
            ),
        )}
      </dl>
      {error && <LoadError what="The items" error={error} onRetry={refetch} />}
      {!lines && !error && <Skeleton className="h-11" />}
      {lines?.length === 0 && <p className="text-muted-foreground">No items</p>}
      {lines && lines.length > 0 && (
        <table className="w-full text-left tabular-nums">
          <thead className="text-muted-foreground text-sm">
            <tr className="border-b *:py-1 *:font-normal [&>*+*]:text-right">
              <th>Item</th>
              <th>Qty</th>
              <th>Price</th>
              <th>Total</th>
            </tr>
          </thead>
          <tbody>
            {lines.map(({ name, quantity, unitPrice, subtotal }, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: lines of a stored document keep their places
              <tr key={at} className="border-hairline border-b *:py-1.5 last:border-b-0 [&>*+*]:text-right">
                <td>{name}</td>
                <td>{quantity}</td>
                <td>{money(unitPrice)}</td>
                <td>{money(subtotal)}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </div>
  )
}
