import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useMemo } from 'react'
import { useMayDecide } from '@/backoffice/permissions/useMayDecide'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable, type RowOf } from '@/ui/DataTable'
import { FormField } from '@/ui/Form'
import { Input } from '@/ui/Input'
import { NumberField } from '@/ui/NumberField'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { Select } from '@/ui/Select'
import { State } from '@/ui/State'
import { priceLevelsQuery } from './priceLevels'
import {
  cancelScheduledPrice,
  SCOPES,
  scheduledPriceSchema,
  scheduledPricesOf,
  schedulePrice,
} from './scheduledPrices'

type Change = RowOf<ReturnType<typeof scheduledPricesOf>>

const STATUSES = ['pending', 'applied', 'failed', 'cancelled'].map((value) => ({ value, label: value }))

const COLUMNS: DataColumn<Change>[] = [
  { key: 'product', header: 'Product', sortable: false, cell: ({ product }) => product?.name ?? '—' },
  {
    key: 'scope',
    header: 'Scope',
    sortable: false,
    hideOnPhone: true,
    cell: ({ scope, level }) => (scope === 'base' ? 'Base price' : `Level: ${level?.name ?? '—'}`),
  },
  {
    key: 'new_price',
    header: 'New Price',
    numeric: true,
    width: 110,
    sortable: false,
    cell: ({ new_price }) => money(new_price),
  },
  {
    key: 'effective_at',
    header: 'Effective',
    width: 170,
    hideOnPhone: true,
    cell: ({ effective_at }) => dateTime(effective_at),
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => <State needs={status === 'failed' ? 'now' : undefined}>{status}</State>,
  },
  {
    key: 'error',
    header: 'What went wrong',
    sortable: false,
    hideOnPhone: true,
    cell: ({ error }) => error && <span title={error}>{error}</span>,
  },
]

const REFRESHED = ['price_change_queue']

export default function ScheduledPricesPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <ScheduledPrices tenantId={tenantId} /> : null
}

function ScheduledPrices({ tenantId }: { tenantId: string }) {
  const { forCompany: mayChange } = useMayDecide(tenantId)
  const { openNew } = useOpenRecord()
  const cancellation = useSave(({ id }: Change) => cancelScheduledPrice(id), {
    success: 'Cancelled',
    refresh: REFRESHED,
  })
  return (
    <>
      <DataTable
        title="Scheduled Price Changes"
        source={useMemo(() => scheduledPricesOf(tenantId), [tenantId])}
        columns={COLUMNS}
        filters={[
          { key: 'status', label: 'Status', kind: 'choice', options: STATUSES },
          { key: 'effective_at', label: 'Effective', kind: 'days' },
        ]}
        // What is still to come stands first: prices of levels are entered here by the hundred, each due at once.
        defaultSort={{ key: 'effective_at', direction: 'desc' }}
        rowMenu={(change) =>
          mayChange && change.status === 'pending'
            ? [{ label: 'Cancel', onSelect: () => cancellation.mutate(change), destructive: true }]
            : []
        }
        actions={
          mayChange && (
            <Button onClick={openNew}>
              <Plus /> Schedule
            </Button>
          )
        }
        empty={{ title: 'No scheduled changes', description: 'Queue your next price update' }}
      />
      {mayChange && (
        <RecordDialog
          name="scheduled change"
          queryKey={['price_change_queue', tenantId]}
          read={async () => null}
        >
          {() => <ScheduledPriceForm tenantId={tenantId} />}
        </RecordDialog>
      )}
    </>
  )
}

const NEW_CHANGE = { scope: 'base' }

function ScheduledPriceForm({ tenantId }: { tenantId: string }) {
  const { data: levels = [] } = useQuery(priceLevelsQuery(tenantId))
  const form = useRecordForm({
    schema: scheduledPriceSchema,
    record: NEW_CHANGE,
    save: schedulePrice(tenantId),
    success: ({ status }) => (status === 'applied' ? 'Applied: it was due already' : 'Scheduled'),
    refresh: ['price_change_queue', 'products', 'product_price_level_prices'],
  })
  const { control } = form
  return (
    <RecordForm form={form} title="Schedule a price change" saveLabel="Schedule">
      <FormField control={control} name="product_id" label="Product" required>
        {(field) => <ProductSelect {...field} priced />}
      </FormField>
      <FormField control={control} name="scope" label="Scope">
        {(field) => <Select {...field} options={SCOPES} />}
      </FormField>
      {form.watch('scope') !== 'base' && (
        <FormField control={control} name="price_level_id" label="Price Level" required>
          {(field) => (
            <Select
              {...field}
              placeholder="Select level"
              options={levels
                .filter((level) => level.is_active)
                .map(({ id, name }) => ({ value: id, label: name }))}
            />
          )}
        </FormField>
      )}
      <FormField control={control} name="new_price" label="New price (incl VAT)" required>
        {(field) => <NumberField {...field} min={0} className="w-32" />}
      </FormField>
      <FormField control={control} name="effective_at" label="Effective at" required>
        {(field) => <Input {...field} type="datetime-local" className="w-56" />}
      </FormField>
    </RecordForm>
  )
}
