/*
 * Shows one purchase order inside a dialog: its number and status on top, then its facts, notes
 * and lines, and at the bottom the steps that can be taken next. It only reads the order it is
 * given; changes of status go through OrderSteps in the footer. The dialog frame around it comes
 * from whoever renders it.
 */
import { day, figure, money } from '@/shared/officeText'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { DialogBody, DialogFooter, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { FactRow } from '@/ui/page/Facts'
import { OrderStatus } from './OrderStatus'
import { OrderSteps } from './OrderSteps'
import type { PurchaseOrder } from './purchaseOrders'

/** What was ordered, and how much of it has come. */
export function OrderDetails({ order }: { order: PurchaseOrder }) {
  // Gaps in the order are filled here: a missing supplier becomes a dash, missing quantities count
  // as 0, and the approver's fact is left out altogether, so an unapproved order shows five facts
  // instead of six. Notes keep their line breaks through whitespace-pre-line. OrderSteps can
  // render nothing, for lack of permission or of a next step, and empty:hidden then takes the
  // footer away with it.
  return (
    <>
      <DialogHeader>
        <div className="flex items-center gap-3">
          <DialogTitle>{order.po_number}</DialogTitle>
          <OrderStatus status={order.status} />
        </div>
      </DialogHeader>
      <DialogBody className="grid gap-4">
        <FactRow
          facts={[
            { label: 'Supplier', value: order.supplier?.name ?? '—' },
            { label: 'Date', value: day(order.order_date) },
            { label: 'Expected', value: day(order.expected_delivery_date) },
            { label: 'Total', value: money(order.total_amount) },
            { label: 'VAT', value: money(order.total_vat) },
            ...(order.approver ? [{ label: 'Approved by', value: order.approver.full_name }] : []),
          ]}
        />
        {order.notes && <p className="whitespace-pre-line">{order.notes}</p>}
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead>Item</TableHead>
              <TableHead numeric>Ordered</TableHead>
              <TableHead numeric>Received</TableHead>
              <TableHead numeric className="max-sm:hidden">
                Unit cost
              </TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {order.lines.map((line) => (
              <TableRow key={line.id}>
                <TableCell>{line.description}</TableCell>
                <TableCell numeric>{figure(line.quantity ?? 0)}</TableCell>
                <TableCell numeric>{figure(line.quantity_received ?? 0)}</TableCell>
                <TableCell numeric className="max-sm:hidden">
                  {money(line.unit_cost)}
                </TableCell>
              </TableRow>
            ))}
          </TableBody>
        </Table>
      </DialogBody>
      <DialogFooter className="empty:hidden">
        <OrderSteps order={order} variant="outline" />
      </DialogFooter>
    </>
  )
}
