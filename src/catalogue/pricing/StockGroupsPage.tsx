import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { deleteRow } from '@/core/writes'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { ACTIVE_COLUMN } from '@/ui/dataTable/activeColumn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { confirm } from '@/ui/layers/confirm'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { PRODUCT_QUERIES } from '../products/products'
import { useMenuLock } from '../products/useMenuLock'
import { ProductTicks } from './ProductTicks'
import type { ProductToChoose } from './productSets'
import {
  type ListedStockGroup,
  readStockGroup,
  type StockGroup,
  saveStockGroup,
  stockGroupSchema,
  stockGroupsQuery,
} from './stockGroups'

const COLUMNS: DataColumn<ListedStockGroup>[] = [
  { key: 'name', header: 'Name', searchable: true },
  {
    key: 'description',
    header: 'Description',
    hideOnPhone: 'entirely',
    cell: ({ description }) => description || '—',
  },
  {
    key: 'product_count',
    header: 'Products',
    numeric: true,
    width: 110,
    cell: ({ product_count }) => count(product_count),
  },
  ACTIVE_COLUMN,
]

const REFRESHED = ['product_groups', ...PRODUCT_QUERIES]

export default function StockGroupsPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <StockGroups tenantId={tenantId} /> : null
}

function StockGroups({ tenantId }: { tenantId: string }) {
  const { mayManage } = useMayManage('manage_products', tenantId)
  const { locked } = useMenuLock(tenantId)
  const mayChange = mayManage && !locked
  const { data, error, refetch } = useQuery(stockGroupsQuery(tenantId))
  const { open, openNew } = useOpenRecord()
  const deletion = useSave(({ id }: StockGroup) => deleteRow('product_groups', id), {
    success: 'Deleted',
    failure: 'Delete failed',
    refresh: REFRESHED,
  })

  async function remove(group: ListedStockGroup) {
    const isAgreed = group.product_count === 0 || (await agreesToDelete(group))
    if (isAgreed) deletion.mutate(group)
  }

  return (
    <>
      <DataTable
        title="Stock Groups"
        columns={COLUMNS}
        rows={data}
        error={error}
        onRetry={refetch}
        onRowClick={mayChange ? ({ id }) => open(id) : undefined}
        rowMenu={
          mayChange
            ? (group) => [
                { label: 'Edit', onSelect: () => open(group.id) },
                { label: 'Delete', onSelect: () => remove(group), destructive: true },
              ]
            : undefined
        }
        actions={
          mayChange && (
            <Button onClick={openNew}>
              <Plus /> New Group
            </Button>
          )
        }
        empty={{
          title: 'No stock groups yet',
          description: 'Create your first brand/family group',
          action: mayChange ? { label: 'New Group', onClick: openNew } : undefined,
        }}
      />
      {mayChange && (
        <RecordDialog
          name="stock group"
          queryKey={['product_groups', tenantId]}
          read={(id) => readStockGroup(tenantId, id)}
          className="sm:max-w-2xl"
        >
          {(group) => <StockGroupForm tenantId={tenantId} group={group} />}
        </RecordDialog>
      )}
    </>
  )
}

const agreesToDelete = ({ name, product_count }: ListedStockGroup) =>
  confirm({
    title: `Delete "${name}"?`,
    consequence: `${product_count === 1 ? 'One product stands' : `${count(product_count)} products stand`} in it and will have no group.`,
    action: 'Delete',
    destructive: true,
  })

const NEW_GROUP = { is_active: true }

function StockGroupForm({ tenantId, group }: { tenantId: string; group: StockGroup | null }) {
  const form = useRecordForm({
    schema: stockGroupSchema,
    record: group ?? NEW_GROUP,
    save: saveStockGroup(tenantId),
    refresh: REFRESHED,
  })
  const { control } = form
  const ticks = new Map(form.watch('ticks').map(({ id, isHere }) => [id, isHere]))
  const isHere = (product: ProductToChoose) => group !== null && product.product_group_id === group.id

  function tick(products: readonly ProductToChoose[], isTicked: boolean) {
    const next = new Map(ticks)
    for (const product of products) {
      if (isTicked === isHere(product)) next.delete(product.id)
      else next.set(product.id, isTicked)
    }
    const changed = Array.from(next, ([id, isHere]) => ({ id, isHere }))
    form.setValue('ticks', changed, { shouldDirty: true })
  }

  return (
    <RecordForm form={form} title={group ? 'Edit Group' : 'New Group'}>
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Karoo Spring Water" />}
      </FormField>
      <FormField control={control} name="description" label="Description">
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormSwitch control={control} name="is_active" label="Active" />
      <ProductTicks
        tenantId={tenantId}
        isTicked={(product) => ticks.get(product.id) ?? isHere(product)}
        onTick={tick}
        noteOf={(product) =>
          product.product_group_id && !isHere(product) && !ticks.get(product.id)
            ? 'in another group'
            : undefined
        }
      />
    </RecordForm>
  )
}
