import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { deleteRow, saveRow } from '@/core/writes'
import { useMayDecide } from '@/frame/permissions/useMayDecide'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { confirm } from '@/ui/layers/confirm'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { type DepositItem, depositItemSchema, depositItemsQuery, readDepositItem } from './deposits'

const COLUMNS: DataColumn<DepositItem>[] = [
  { key: 'name', header: 'Name', searchable: true },
  { key: 'sku', header: 'SKU', searchable: true, hideOnPhone: true },
  { key: 'barcode', header: 'Barcode', searchable: true, hideOnPhone: true },
  {
    key: 'deposit_amount',
    header: 'Deposit (R)',
    numeric: true,
    width: 105,
    cell: ({ deposit_amount }) => money(deposit_amount ?? 0),
  },
  {
    key: 'is_active',
    header: 'Active',
    width: 80,
    value: ({ is_active }) => (is_active ? 'Yes' : 'No'),
  },
]

const REFRESHED = ['deposit_items']

export default function DepositItemsPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <DepositItems tenantId={tenantId} /> : null
}

function DepositItems({ tenantId }: { tenantId: string }) {
  const { forCompany: mayChange } = useMayDecide(tenantId)
  const { data, error, refetch } = useQuery(depositItemsQuery(tenantId))
  const { open, openNew } = useOpenRecord()
  const deletion = useSave(({ id }: DepositItem) => deleteRow('deposit_items', id), {
    success: 'Deleted',
    refresh: REFRESHED,
  })

  async function remove(item: DepositItem) {
    const agreed = await confirm({
      title: 'Delete this deposit item?',
      consequence: 'Returns of the past keep their amounts, without its name.',
      action: 'Delete',
      destructive: true,
    })
    if (agreed) deletion.mutate(item)
  }

  return (
    <>
      <DataTable
        title="Deposit Items (Empties)"
        columns={COLUMNS}
        rows={data}
        error={error}
        onRetry={refetch}
        onRowClick={mayChange ? ({ id }) => open(id) : undefined}
        rowMenu={
          mayChange
            ? (item) => [
                { label: 'Edit', onSelect: () => open(item.id) },
                { label: 'Delete', onSelect: () => remove(item), destructive: true },
              ]
            : undefined
        }
        actions={
          mayChange && (
            <Button onClick={openNew}>
              <Plus /> New Deposit Item
            </Button>
          )
        }
        empty={{
          title: 'No deposit items yet',
          description: 'Add returnable items like 750ml bottle or 12-pack crate to start tracking empties.',
          action: mayChange ? { label: 'Add deposit item', onClick: openNew } : undefined,
        }}
      />
      {mayChange && (
        <RecordDialog
          name="deposit item"
          queryKey={['deposit_items', tenantId]}
          read={(id) => readDepositItem(tenantId, id)}
        >
          {(item) => <DepositItemForm tenantId={tenantId} item={item} />}
        </RecordDialog>
      )}
    </>
  )
}

function DepositItemForm({ tenantId, item }: { tenantId: string; item: DepositItem | null }) {
  const form = useRecordForm({
    schema: depositItemSchema,
    record: item ?? { is_active: true, deposit_amount: 0 },
    save: saveRow('deposit_items', { tenant_id: tenantId }),
    success: 'Saved',
    refresh: REFRESHED,
  })
  const { control } = form
  return (
    <RecordForm form={form} title={item ? 'Edit Deposit Item' : 'New Deposit Item'}>
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. 750ml Beer Bottle" />}
      </FormField>
      <FormField control={control} name="sku" label="SKU">
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField control={control} name="barcode" label="Barcode">
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField control={control} name="deposit_amount" label="Deposit Amount (R)">
        {(field) => <NumberField {...field} min={0} className="w-32" />}
      </FormField>
      <FormSwitch control={control} name="is_active" label="Active" />
    </RecordForm>
  )
}
