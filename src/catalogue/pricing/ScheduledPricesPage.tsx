import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useMemo } from 'react'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayDecide } from '@/frame/permissions/useMayDecide'
import { dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import { Facts } from '@/ui/page/Facts'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { priceLevelsQuery } from './priceLevels'
import {
  cancelScheduledPrice,
  readScheduledPrice,
  SCOPES,
  type ScheduledPrice,
  scheduledPriceSchema,
  scheduledPricesOf,
  schedulePrice,
  scopeText,
} from './scheduledPrices'

const STATUSES = ['pending', 'applied', 'failed', 'cancelled'].map((value) => ({ value, label: value }))

const COLUMNS: DataColumn<ScheduledPrice>[] = [
  { key: 'product', header: 'Product', sortable: false, cell: ({ product }) => product?.name ?? '—' },
  {
    key: 'scope',
    header: 'Scope',
    sortable: false,
    hideOnPhone: true,
    cell: scopeText,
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
  { key: 'error', header: 'What went wrong', sortable: false, hideOnPhone: 'entirely' },
]

const REFRESHED = ['price_change_queue']

export default function ScheduledPricesPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <ScheduledPrices tenantId={tenantId} /> : null
}

function ScheduledPrices({ tenantId }: { tenantId: string }) {
  const { forCompany: mayChange } = useMayDecide(tenantId)
  const { open, openNew } = useOpenRecord()
  const cancellation = useSave(({ id }: ScheduledPrice) => cancelScheduledPrice(id), {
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
        onRowClick={({ id }) => open(id)}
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
      <RecordDialog
        name="scheduled change"
        queryKey={['price_change_queue', tenantId]}
        read={(id) => readScheduledPrice(tenantId, id)}
      >
        {(change) => <ScheduledPriceForm tenantId={tenantId} change={change} readOnly={!mayChange} />}
      </RecordDialog>
    </>
  )
}

const NEW_CHANGE = { scope: 'base' }

interface ScheduledPriceFormProps {
  tenantId: string
  change: ScheduledPrice | null
  readOnly: boolean
}

/** A change is read-only from its creation on. */
function ScheduledPriceForm({ tenantId, change, readOnly }: ScheduledPriceFormProps) {
  const { data: levels = [] } = useQuery(priceLevelsQuery(tenantId))
  const form = useRecordForm({
    schema: scheduledPriceSchema,
    record: NEW_CHANGE,
    save: schedulePrice(tenantId),
    success: ({ status }) => (status === 'applied' ? 'Applied: it was due already' : 'Scheduled'),
    refresh: ['price_change_queue', 'products', 'product_price_level_prices'],
  })
  const { control } = form
  if (change) {
    return (
      <RecordForm form={form} title={change.product?.name ?? 'Price change'} readOnly>
        <Facts
          facts={[
            { label: 'Scope', value: scopeText(change) },
            { label: 'New price', value: money(change.new_price) },
            { label: 'Effective', value: dateTime(change.effective_at) },
            { label: 'Status', value: change.status },
            ...(change.error ? [{ label: 'What went wrong', value: change.error }] : []),
          ]}
        />
      </RecordForm>
    )
  }
  return (
    <RecordForm form={form} title="Schedule a price change" saveLabel="Schedule" readOnly={readOnly}>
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
