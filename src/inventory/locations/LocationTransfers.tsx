/*
 * Moves stock between the locations of one branch and lists these transfers. A transfer goes from
 * draft to in_transit to received, and its row offers the one step that comes next, taken from
 * STEPS. The form for a new one either saves a draft or sends it at once. Both the steps and the
 * form save to the backend and then have the list refreshed. A click on a row opens its goods in a
 * dialog.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { ProductSelect } from '@/catalogue/ProductSelect'
import type { Place } from '@/core/place'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import { FormLines, type LineColumn } from '@/ui/record/FormLines'
import type { FormValues } from '@/ui/record/formValues'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import {
  createLocationTransfer,
  type LocationTransfer,
  locationTransferSchema,
  locationTransfersOf,
  receiveLocationTransfer,
  sendLocationTransfer,
  stockLocationsQuery,
} from './locations'
import { MovedGoods } from './MovedGoods'

type Branch = Pick<Place, 'tenantId' | 'branchId'>

const COLUMNS: DataColumn<LocationTransfer>[] = [
  { key: 'reference', header: 'Reference', width: 150, searchable: true, sortable: false },
  {
    key: 'from',
    header: 'From',
    searchable: 'stock_locations!stock_location_transfers_from_location_id_fkey.name',
    sortable: false,
    hideOnPhone: true,
    cell: ({ from }) => from?.name ?? '—',
  },
  {
    key: 'to',
    header: 'To',
    searchable: 'stock_locations!stock_location_transfers_to_location_id_fkey.name',
    sortable: false,
    hideOnPhone: true,
    cell: ({ to }) => to?.name ?? '—',
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    // Turns in_transit into "in transit". With a string as its pattern, replace changes the first
    // underscore only.
    cell: ({ status }) => <State>{status.replace('_', ' ')}</State>,
  },
  {
    key: 'created_at',
    header: 'Created',
    width: 170,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
]

/**
 * The next step by the status a transfer has now. A status that isn't here, such as received, has
 * no step and so no button; undefined in the type makes callers reckon with that.
 */
const STEPS: Record<string, { label: string; take: (id: string) => Promise<unknown> } | undefined> = {
  draft: { label: 'Send', take: sendLocationTransfer },
  in_transit: { label: 'Receive', take: receiveLocationTransfer },
}

export function LocationTransfers({ place }: { place: Branch }) {
  const [isAdding, setAdding] = useState(false)
  const [shown, show] = useState<LocationTransfer | null>(null)
  // The ! holds because mutate is called only by the button below, which is there only where STEPS
  // has the status. What the locations hold changes too, hence the refresh of location_stock.
  const { mutate, isPending } = useSave(({ id, status }: LocationTransfer) => STEPS[status]!.take(id), {
    // The status is the one the transfer had when its button was clicked, so draft means that it
    // has just been sent.
    success: (_, { status }) => (status === 'draft' ? 'Transfer sent' : 'Stock received'),
    refresh: ['stock_location_transfers', 'location_stock'],
  })
  const columns = useMemo(
    (): DataColumn<LocationTransfer>[] => [
      ...COLUMNS,
      {
        key: 'actions',
        header: 'Actions',
        width: 130,
        sortable: false,
        csv: false,
        // While one step is being saved the buttons of all rows are disabled, so a second click
        // can't take the same step again.
        cell: (transfer) =>
          STEPS[transfer.status] && (
            <Button size="sm" variant="outline" disabled={isPending} onClick={() => mutate(transfer)}>
              {STEPS[transfer.status]!.label}
            </Button>
          ),
      },
    ],
    [isPending, mutate],
  )
  return (
    <>
      <DataTable
        label="Transfers within the branch"
        named
        note="Move stock between locations within this branch."
        source={useMemo(() => locationTransfersOf(place.branchId), [place.branchId])}
        columns={columns}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={show}
        empty={{ title: 'No transfers yet.' }}
        actions={
          <Button size="sm" onClick={() => setAdding(true)}>
            <Plus />
            New Transfer
          </Button>
        }
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)} className="sm:max-w-2xl">
        <NewTransfer place={place} />
      </FormDialog>
      <MovedGoods transfer={shown} onClose={() => show(null)} />
    </>
  )
}

type Line = FormValues<typeof locationTransferSchema>['lines'][number]

const LINES: LineColumn<Line>[] = [
  {
    name: 'product_id',
    label: 'Product',
    field: (field) => <ProductSelect {...field} placeholder="Product" />,
  },
  {
    name: 'qty_sent',
    label: 'Qty',
    width: 100,
    numeric: true,
    field: (field) => <NumberField {...field} decimals={3} trimZeros />,
  },
]

function NewTransfer({ place }: { place: Branch }) {
  const { data: locations = [] } = useQuery(stockLocationsQuery(place.branchId))
  // A ref and not state, because the save reads it during the same submit that sets it: new state
  // would be seen only after the next render.
  const isSent = useRef(true)
  const form = useRecordForm({
    schema: locationTransferSchema,
    record: {},
    save: createLocationTransfer(place, () => isSent.current),
    success: 'Transfer created',
    refresh: ['stock_location_transfers'],
  })
  // Locations that are switched off are not offered for either end. The same place can be picked
  // for both, but the schema refuses that, as it does a transfer without lines or with a quantity
  // of 0.
  const options = locations
    .filter(({ is_active }) => is_active)
    .map(({ id, name }) => ({ value: id, label: name }))
  const ends = form.watch(['from_location_id', 'to_location_id'])
  const submit = (send: boolean) => {
    // Set before each submit, for sending too: when a draft fails to save, false stays behind, and
    // a Send after it would otherwise make a draft.
    isSent.current = send
    return form.submit()
  }
  // Only the two ends count here: a source without a destination is incomplete, whatever the lines
  // hold.
  const isIncomplete = !ends.every(Boolean)
  return (
    <RecordForm
      form={{ ...form, submit: () => submit(true) }}
      title="New Transfer"
      saveLabel="Send"
      savingLabel="Saving..."
      incomplete={isIncomplete}
      action={
        <Button variant="outline" disabled={form.isSaving || isIncomplete} onClick={() => submit(false)}>
          Save Draft
        </Button>
      }
    >
      <div className="grid grid-cols-2 gap-4">
        <FormField control={form.control} name="from_location_id" label="From">
          {(field) => <Select {...field} options={options} placeholder="Source" />}
        </FormField>
        <FormField control={form.control} name="to_location_id" label="To">
          {(field) => <Select {...field} options={options} placeholder="Destination" />}
        </FormField>
      </div>
      <div>
        <h3 className="font-semibold">Lines</h3>
        <FormLines
          control={form.control}
          name="lines"
          empty={{ product_id: '', qty_sent: null }}
          columns={LINES}
        />
      </div>
    </RecordForm>
  )
}
