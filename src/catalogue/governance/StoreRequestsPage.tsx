import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useMemo } from 'react'
import { backendClient } from '@/core/backendClient'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { mayAdminister, readRights } from '@/frame/permissions/rightsWatch'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { State } from '@/ui/figures/State'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  detailsOf,
  requestTypeLabel,
  STORE_REQUEST_TYPE_LABELS,
  storeRequestSchema,
  storeRequestsOf,
  submitStoreRequest,
} from './storeRequests'

type Request = RowOf<ReturnType<typeof storeRequestsOf>>

const COLUMNS: DataColumn<Request>[] = [
  { key: 'store', header: 'Store', value: ({ branches }) => branches?.name ?? 'Unknown' },
  {
    key: 'request_type',
    header: 'Type',
    width: 180,
    hideOnPhone: true,
    sortable: false,
    cell: ({ request_type }) => requestTypeLabel(request_type),
  },
  { key: 'details', header: 'Details', value: detailsOf, hideOnPhone: true },
  {
    key: 'created_at',
    header: 'Submitted',
    width: 170,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    sortable: false,
    cell: ({ status }) => <State needs={status === 'pending' ? 'soon' : undefined}>{status}</State>,
  },
]

const TYPES = Object.entries(STORE_REQUEST_TYPE_LABELS).map(([value, label]) => ({ value, label }))
const STATUSES = ['pending', 'approved', 'rejected'].map((value) => ({
  value,
  label: value[0]!.toUpperCase() + value.slice(1),
}))

export default function StoreRequestsPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <StoreRequests tenantId={tenantId} /> : null
}

/** What stores ask of head office beyond its rules. The answer is given in the approval inbox. */
function StoreRequests({ tenantId }: { tenantId: string }) {
  const { data: stores = [] } = useQuery(storesQuery(tenantId, useAuth().user!.id))
  const { openNew } = useOpenRecord()
  return (
    <>
      <DataTable
        title="Store Requests"
        source={useMemo(() => storeRequestsOf(tenantId), [tenantId])}
        columns={COLUMNS}
        filters={[{ key: 'status', label: 'Status', kind: 'choice', options: STATUSES }]}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        actions={
          stores.length > 0 && (
            <Button onClick={openNew}>
              <Plus /> New Request
            </Button>
          )
        }
        empty={{
          title: 'No store requests',
          description:
            'Stores can submit requests for price exceptions, local products, or recipe substitutions',
        }}
      />
      <RecordDialog name="store request" queryKey={['store_requests', tenantId]} read={async () => null}>
        {() => <RequestForm tenantId={tenantId} stores={stores} />}
      </RecordDialog>
    </>
  )
}

/** The stores for which somebody may ask. */
const storesQuery = (tenantId: string, userId: string) => ({
  queryKey: ['branches', tenantId, 'requests', userId],
  async queryFn() {
    const [{ data }, rights] = await Promise.all([
      backendClient
        .from('branches')
        .select('id, name')
        .eq('customer_id', tenantId)
        .eq('is_active', true)
        .order('name')
        .throwOnError(),
      readRights(userId),
    ])
    return data.filter(
      ({ id }) => rights && mayAdminister(rights, 'manage_branches', { tenantId, branchId: id }),
    )
  },
})

interface RequestFormProps {
  tenantId: string
  stores: readonly { id: string; name: string }[]
}

function RequestForm({ tenantId, stores }: RequestFormProps) {
  const form = useRecordForm({
    schema: storeRequestSchema,
    record: { request_type: 'price_exception' },
    save: submitStoreRequest(tenantId),
    success: 'Store request submitted for approval',
    failure: 'Failed to create request',
    refresh: ['store_requests', 'approval_requests'],
  })
  const { control } = form
  return (
    <RecordForm form={form} title="Submit Store Request" saveLabel="Submit Request">
      <FormField control={control} name="store_id" label="Store" required>
        {(field) => (
          <SearchSelect
            {...field}
            placeholder="Select store"
            options={stores.map(({ id, name }) => ({ value: id, label: name }))}
          />
        )}
      </FormField>
      <FormField control={control} name="request_type" label="Request Type">
        {(field) => <Select {...field} options={TYPES} />}
      </FormField>
      {form.watch('request_type') === 'local_product' && (
        <FormField control={control} name="product_name" label="Product Name">
          {(field) => <Input {...field} autoComplete="off" placeholder="Name of the local product" />}
        </FormField>
      )}
      <FormField control={control} name="description" label="Description">
        {(field) => <Textarea {...field} rows={3} placeholder="Explain the request" />}
      </FormField>
      <FormField control={control} name="reason" label="Reason / Justification">
        {(field) => <Textarea {...field} rows={2} placeholder="Why is this needed?" />}
      </FormField>
    </RecordForm>
  )
}
