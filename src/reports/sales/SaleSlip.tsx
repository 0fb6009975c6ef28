import { useQuery } from '@tanstack/react-query'
import { Receipt } from 'lucide-react'
import { backendClient } from '@/core/backendClient'
import { dateTime, money } from '@/shared/officeText'
import { Badge } from '@/ui/figures/Badge'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { discountOf, referenceOf, sellerOf } from './saleList'

async function readSlip(id: string) {
  const { data } = await backendClient
    .from('sales')
    .select(
      `id, order_number, invoice_number, created_at, order_type, table_number, payment_method, payment_status, subtotal,
       discount_amount, loyalty_discount_amount, tax_amount, tip_amount, total_amount, is_sandbox, branch:branches(name),
       cashier:profiles!user_id(full_name), waiter:profiles!waiter_id(full_name),
       items:sale_items(id, product_name, quantity, unit_price, discount_amount, subtotal, created_at)`,
    )
    .eq('id', id)
    .order('created_at', { referencedTable: 'items' })
    .maybeSingle()
    .throwOnError()
  return data
}

type Slip = NonNullable<Awaited<ReturnType<typeof readSlip>>>

/** A sale as the customer has it on paper. */
export function SaleSlip({ saleId, onClose }: { saleId: string | null; onClose: () => void }) {
  const {
    data: slip,
    error,
    refetch,
  } = useQuery({
    queryKey: ['sales', 'slip', saleId],
    queryFn: () => readSlip(saleId!),
    enabled: saleId !== null,
  })
  return (
    <Dialog open={saleId !== null} onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent className="sm:max-w-md" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <Receipt aria-hidden className="size-5" /> Sales Slip
          </DialogTitle>
        </DialogHeader>
        <DialogBody>
          {error ? (
            <LoadError what="The slip" error={error} onRetry={refetch} />
          ) : slip === undefined ? (
            <Skeleton className="h-80" />
          ) : slip === null ? (
            <p className="py-8 text-center text-muted-foreground">This sale no longer exists.</p>
          ) : (
            <Paper slip={slip} />
          )}
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

type Line = [label: string, value: string | null]

function Lines({ lines }: { lines: readonly (Line | false)[] }) {
  return (
    <dl className="py-2">
      {lines.map(
        (line) =>
          line && (
            <div key={line[0]} className="flex justify-between gap-4">
              <dt>{line[0]}</dt>
              <dd className="text-right">{line[1] || '—'}</dd>
            </div>
          ),
      )}
    </dl>
  )
}

function Paper({ slip }: { slip: Slip }) {
  const discount = discountOf(slip)
  return (
    <div className="divide-y divide-dashed divide-border font-mono text-sm tabular-nums">
      <div className="pb-2 text-center">
        <p className="font-semibold uppercase">{slip.branch?.name ?? 'Branch'}</p>
        <p>{dateTime(slip.created_at)}</p>
        {slip.is_sandbox && <Badge variant="warning">TEST</Badge>}
      </div>
      <Lines
        lines={[
          ['Order #', referenceOf(slip)],
          slip.invoice_number !== null && ['Invoice #', slip.invoice_number],
          ['Cashier', sellerOf(slip)],
          ['Type', slip.order_type?.toUpperCase() ?? null],
          slip.table_number !== null && ['Table', slip.table_number],
        ]}
      />
      <ul className="grid gap-1 py-2">
        {slip.items.length === 0 && <li>No line items.</li>}
        {slip.items.map((item) => (
          <li key={item.id}>
            <div className="flex justify-between gap-4">
              <span>{item.product_name ?? 'Item'}</span>
              <span>{money(item.subtotal)}</span>
            </div>
            <div className="text-muted-foreground">
              {item.quantity} × {money(item.unit_price)}
              {Boolean(item.discount_amount) && `  •  -${money(item.discount_amount)}`}
            </div>
          </li>
        ))}
      </ul>
      <Lines
        lines={[
          ['Subtotal', money(slip.subtotal)],
          discount > 0 && ['Discount', `-${money(discount)}`],
          ['VAT', money(slip.tax_amount)],
          slip.tip_amount > 0 && ['Tip', money(slip.tip_amount)],
        ]}
      />
      <p className="flex justify-between py-2 font-bold text-base">
        <span>TOTAL</span>
        <span>{money(slip.total_amount)}</span>
      </p>
      <Lines
        lines={[
          ['Method', slip.payment_method?.toUpperCase() ?? null],
          ['Status', slip.payment_status.toUpperCase()],
        ]}
      />
    </div>
  )
}
