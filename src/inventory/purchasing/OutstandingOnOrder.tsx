/*
 * Lists the order lines that suppliers have yet to deliver, with an option to include those closed
 * short. The table's source is rebuilt when the company, the branch or that option changes. A
 * click on Close short puts the line into the closing state, which opens the CloseShort dialog,
 * and closing the dialog sets it back to null. Permission decides whether columnsFor gets a
 * callback, and with it whether the button is there.
 */
import { useId, useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { day, figure, money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { Checkbox } from '@/ui/fields/Checkbox'
import { State } from '@/ui/figures/State'
import { CloseShort } from './CloseShort'
import { outstandingOf } from './purchaseOrders'

/**
 * Taken from the query itself, so the columns and the dialog follow whatever outstandingOf
 * selects.
 */
export type OutstandingLine = RowOf<ReturnType<typeof outstandingOf>>

const DAY_MS = 24 * 60 * 60 * 1000
/** A supplier who hasn't come by then has most likely forgotten. */
const LATE_AFTER_DAYS = 30

/**
 * Whole days from the order date to today's date: nine days ago gives 9. A missing date and one
 * still to come both give 0, so neither is ever marked late.
 */
const ageOf = (date: string | null) =>
  date ? Math.max(0, Math.floor((Date.parse(sastDateString()) - Date.parse(date)) / DAY_MS)) : 0

/** 16 Jan */
const dayAndMonth = (at: string) => day(at).split(' ', 2).join(' ')

/** What suppliers still owe, line by line. */
export function OutstandingOnOrder() {
  const { context } = usePortalContext()
  const { tenantId = '', branchId } = context
  const { mayManage } = useMayManage('edit_goods_received', tenantId)
  const [isAll, showAll] = useState(false)
  // The line whose dialog is open, or null while there is none.
  const [closing, close] = useState<OutstandingLine | null>(null)
  const id = useId()
  // React keeps the state setter the same between renders, so the columns change only with the
  // permission.
  const columns = useMemo(() => columnsFor(mayManage ? close : null), [mayManage])
  return (
    <>
      <DataTable
        label="Outstanding on order"
        name="outstanding"
        source={useMemo(() => outstandingOf({ tenantId, branchId }, isAll), [tenantId, branchId, isAll])}
        columns={columns}
        defaultSort={{ key: 'order_date', direction: 'desc' }}
        searchPlaceholder="Order, supplier or item"
        toolbar={
          <label htmlFor={id} className="flex items-center gap-2">
            <Checkbox id={id} checked={isAll} onCheckedChange={(checked) => showAll(checked === true)} />
            Show lines closed short
          </label>
        }
        empty={{ title: 'Nothing outstanding on order.' }}
      />
      <CloseShort line={closing} onClose={() => close(null)} />
    </>
  )
}

/**
 * A null onClose means that the reader may not close lines; open lines then have an empty action
 * cell, while closed ones still show their state.
 */
const columnsFor = (onClose: ((line: OutstandingLine) => void) | null): DataColumn<OutstandingLine>[] => [
  { key: 'description', header: 'Item', searchable: true, sortable: false },
  { key: 'po_number', header: 'PO #', width: 112, searchable: true, sortable: false, hideOnPhone: true },
  {
    key: 'supplier_name',
    header: 'Supplier',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ supplier_name }) => supplier_name ?? '—',
  },
  {
    key: 'quantity',
    header: 'Ordered',
    numeric: true,
    width: 82,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ quantity }) => figure(quantity),
  },
  {
    key: 'quantity_received',
    header: 'Received',
    numeric: true,
    width: 82,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ quantity_received }) => figure(quantity_received),
  },
  {
    key: 'outstanding',
    header: 'Outstanding',
    numeric: true,
    width: 100,
    sortable: false,
    cell: ({ outstanding }) => figure(outstanding),
  },
  {
    key: 'value',
    header: 'Value',
    numeric: true,
    width: 104,
    hideOnPhone: 'entirely',
    cell: ({ value }) => money(value),
  },
  {
    key: 'order_date',
    header: 'Age',
    width: 80,
    hideOnPhone: 'entirely',
    // The column sorts by order_date but shows days, so the default descending sort puts the
    // youngest orders first. Exactly 30 days is not yet late: 30d stays plain and 31d is marked.
    cell: ({ order_date }) => {
      const age = ageOf(order_date)
      return <State needs={age > LATE_AFTER_DAYS ? 'now' : undefined}>{`${age}d`}</State>
    },
  },
  {
    key: 'backorder_closed_at',
    header: 'Action',
    width: 112,
    sortable: false,
    // A line that is already closed shows when, with the reason on hover, in place of the button,
    // so it can't be closed a second time from here.
    cell: (line) =>
      line.backorder_closed_at ? (
        <span title={line.backorder_close_reason ?? undefined}>
          <State>{`Closed ${dayAndMonth(line.backorder_closed_at)}`}</State>
        </span>
      ) : (
        onClose && (
          <Button size="sm" variant="outline" onClick={() => onClose(line)}>
            Close short
          </Button>
        )
      ),
  },
]
