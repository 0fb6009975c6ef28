/*
 * Builds the stock transfers page, with active transfers on one tab and completed ones on another.
 * The open record id decides which dialog is shown: the NEW marker opens the creation form, and
 * another id opens the items of that transfer. Receiving is kept apart from this, as state inside
 * the active list that holds the whole transfer. Both lists share the column definitions declared
 * first, and the steps that move a transfer on come from useTransferSteps.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { OperationsHistory } from '@/inventory/history/OperationsHistory'
import { dateTime, day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { FormDialog } from '@/ui/record/FormDialog'
import { NEW, useOpenRecord } from '@/ui/record/useOpenRecord'
import { NewTransfer } from './NewTransfer'
import { ReceiveTransfer } from './ReceiveTransfer'
import { TransferItems } from './TransferItems'
import {
  activeTransfersOf,
  completedTransfersOf,
  countActiveTransfers,
  itemCount,
  type Transfer,
} from './transfers'
import { useTransferSteps } from './useTransferSteps'

const NUMBER: DataColumn<Transfer> = {
  key: 'transfer_number',
  header: 'Transfer #',
  width: 150,
  searchable: true,
  sortable: false,
}
/**
 * Both columns search the name in the same branches table. The foreign key in each path says which
 * of the two links from a transfer to a branch is meant; without it the search could not tell
 * source from destination.
 */
const PLACES: DataColumn<Transfer>[] = [
  {
    key: 'from',
    header: 'From',
    searchable: 'branches!transfer_headers_from_branch_id_fkey.name',
    sortable: false,
    hideOnPhone: true,
    cell: ({ from_branch }) => from_branch?.name ?? '—',
  },
  {
    key: 'to',
    header: 'To',
    searchable: 'branches!transfer_headers_to_branch_id_fkey.name',
    sortable: false,
    hideOnPhone: true,
    cell: ({ to_branch }) => to_branch?.name ?? '—',
  },
]
const STATUS: DataColumn<Transfer> = {
  key: 'status',
  header: 'Status',
  width: 110,
  sortable: false,
  hideOnPhone: true,
  cell: ({ status }) => <TransferState status={status} />,
}
const DATE: DataColumn<Transfer> = {
  key: 'created_at',
  header: 'Date',
  width: 120,
  hideOnPhone: true,
  cell: ({ created_at }) => day(created_at),
}

/**
 * A string pattern replaces the first underscore only: a status like in_transit reads "in
 * transit", but a second underscore would stay.
 */
export const TransferState = ({ status }: Pick<Transfer, 'status'>) => (
  <State>{status.replace('_', ' ')}</State>
)

export default function StockTransfersPage() {
  const { tenantId = '' } = usePortalContext().context
  const { id, open, openNew, close, settle } = useOpenRecord()
  // Until the tenant is known the id is an empty string. The count is then not asked for, and the
  // badge has no value.
  const { data: active } = useQuery({ ...countActiveTransfers(tenantId), enabled: Boolean(tenantId) })
  return (
    <>
      <PageHeader
        title="Stock Transfers"
        actions={
          <Button onClick={openNew}>
            <Plus />
            New Transfer
          </Button>
        }
      />
      <TabbedSections
        tabs={[
          {
            value: 'active',
            label: 'Active',
            badge: active,
            content: <Active tenantId={tenantId} onOpen={open} />,
          },
          { value: 'history', label: 'History', content: <History tenantId={tenantId} onOpen={open} /> },
        ]}
      />
      <FormDialog open={id === NEW} onClose={close} onSaved={settle} refresh={REFRESH}>
        <NewTransfer />
      </FormDialog>
      <TransferItems id={id === NEW ? null : id} onClose={close} />
    </>
  )
}

/**
 * Stands below the page that uses it, which works because the page reads it when it renders, after
 * the module has loaded.
 */
const REFRESH = ['transfer_headers']

type ListProps = { tenantId: string; onOpen: (id: string) => void }

/**
 * Offers the next step of each transfer on its row, and viewing the items or cancelling in the row
 * menu. Dispatching starts from the button directly, while receiving first opens a dialog for the
 * quantities.
 */
function Active({ tenantId, onOpen }: ListProps) {
  // The transfer being received, or null while the dialog is closed. Going back to null also
  // unmounts the dialog's lines, so what was typed there does not carry over to the next transfer.
  const [receiving, receive] = useState<Transfer | null>(null)
  const { dispatch, cancel, isNext, isPending } = useTransferSteps()
  // Rebuilt only when the step functions or the pending state change. The setter receive may be
  // left out of the dependencies, since React keeps it the same between renders.
  const columns = useMemo(
    (): DataColumn<Transfer>[] => [
      NUMBER,
      ...PLACES,
      {
        key: 'items',
        header: 'Items',
        width: 70,
        numeric: true,
        sortable: false,
        hideOnPhone: 'entirely',
        cell: itemCount,
      },
      STATUS,
      DATE,
      {
        key: 'actions',
        header: 'Actions',
        width: 130,
        sortable: false,
        csv: false,
        // One button serves both steps: a draft is dispatched, and any other status leads to
        // receiving. isNext decides per transfer whether it is shown, and the others get a hidden
        // class. While a step is pending the buttons of all rows are disabled, not only the one
        // that was pressed.
        cell: (transfer) => (
          <Button
            size="sm"
            variant="outline"
            className={isNext(transfer) ? undefined : 'hidden'}
            disabled={isPending}
            onClick={() => (transfer.status === 'draft' ? dispatch(transfer) : receive(transfer))}
          >
            {transfer.status === 'draft' ? 'Dispatch' : 'Receive'}
          </Button>
        ),
      },
    ],
    [dispatch, isNext, isPending],
  )
  return (
    <>
      <DataTable
        label="Active transfers"
        source={useMemo(() => activeTransfersOf(tenantId), [tenantId])}
        columns={columns}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={({ id }) => onOpen(id)}
        rowMenu={(transfer) => [
          {
            label: transfer.status === 'draft' ? 'Manage Items' : 'View Items',
            // Opens the same dialog under either label; the dialog decides from the status what
            // can be edited.
            onSelect: () => onOpen(transfer.id),
          },
          { label: 'Cancel', destructive: true, onSelect: () => cancel(transfer) },
        ]}
        empty={{ title: 'No active transfers.' }}
      />
      <ReceiveTransfer transfer={receiving} onClose={() => receive(null)} />
    </>
  )
}

const HISTORY = [NUMBER, ...PLACES, STATUS, DATE]

/**
 * Has no steps, only viewing. The record passed on keeps all the fields of the transfer and gains
 * a name and a list of facts; a transfer without a number gets an empty name.
 */
function History({ tenantId, onOpen }: ListProps) {
  return (
    <OperationsHistory
      entity="Stock Transfer"
      source={useMemo(() => completedTransfersOf(tenantId), [tenantId])}
      columns={HISTORY}
      filters={[{ key: 'created_at', label: 'Date', kind: 'days' }]}
      describe={(transfer) => ({
        ...transfer,
        name: transfer.transfer_number ?? '',
        facts: [
          { label: 'Transfer #', value: transfer.transfer_number },
          { label: 'Status', value: <TransferState status={transfer.status} /> },
          { label: 'Dispatched', value: dateTime(transfer.dispatched_at) },
          { label: 'Received', value: dateTime(transfer.received_at) },
        ],
      })}
      onOpen={({ id }) => onOpen(id)}
      openLabel="View Items"
    />
  )
}
