import type { ReactNode } from 'react'
import { day, figure, money } from '@/shared/officeText'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { State } from '@/ui/figures/State'
import { DialogBody, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { FactRow } from '@/ui/page/Facts'
import { orderStatusLabel, type SalesOrder } from './salesOrders'

const QUANTITIES = [
  ['Ordered', 'quantity_ordered'],
  ['Allocated', 'quantity_allocated'],
  ['Picked', 'quantity_picked'],
  ['Delivered', 'quantity_delivered'],
  ['Invoiced', 'quantity_invoiced'],
  ['Cancelled', 'quantity_cancelled'],
] as const

/** What a client was promised, and how much of it has moved. */
export function SalesOrderDetails({ order, steps }: { order: SalesOrder; steps: ReactNode }) {
  return (
    <>
      <DialogHeader>
        <div className="flex items-center gap-3">
          <DialogTitle>{order.order_number}</DialogTitle>
          <State>{orderStatusLabel(order.status)}</State>
        </div>
        <DialogDescription>
          The six quantity columns are the running reconciliation between promised and moved.
        </DialogDescription>
      </DialogHeader>
      <DialogBody className="grid gap-4">
        <FactRow
          facts={[
            { label: 'Client', value: order.client?.name ?? '—' },
            { label: 'Order date', value: day(order.order_date) },
            { label: 'Required', value: day(order.required_date) },
            { label: 'Subtotal (excl)', value: money(order.subtotal_excl) },
            { label: 'Total (incl)', value: money(order.total_incl) },
          ]}
        />
        {order.notes && <p className="whitespace-pre-line">{order.notes}</p>}
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead>#</TableHead>
              <TableHead>Description</TableHead>
              {QUANTITIES.map(([label]) => (
                <TableHead key={label} numeric>
                  {label}
                </TableHead>
              ))}
              <TableHead numeric>Line (excl)</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {order.lines.map((line) => (
              <TableRow key={line.id}>
                <TableCell>{line.line_no}</TableCell>
                <TableCell className="min-w-40">{line.description}</TableCell>
                {QUANTITIES.map(([label, column]) => (
                  <TableCell key={label} numeric>
                    {figure(line[column])}
                  </TableCell>
                ))}
                <TableCell numeric>{money(line.line_total_excl)}</TableCell>
              </TableRow>
            ))}
          </TableBody>
        </Table>
      </DialogBody>
      <DialogFooter className="empty:hidden">{steps}</DialogFooter>
    </>
  )
}
