import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { deleteRow } from '@/core/writes'
import { useMayDecide } from '@/frame/permissions/useMayDecide'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { ACTIVE_COLUMN } from '@/ui/dataTable/activeColumn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSave } from '@/ui/record/useSave'
import { PriceLevelForm } from './PriceLevelForm'
import { countMembers, type PriceLevel, priceLevelsQuery, readPriceLevel } from './priceLevels'

const COLUMNS: DataColumn<PriceLevel>[] = [
  { key: 'name', header: 'Name', searchable: true },
  {
    key: 'description',
    header: 'Description',
    hideOnPhone: 'entirely',
    cell: ({ description }) => description || '—',
  },
  {
    key: 'default_discount_percent',
    header: 'Default Discount',
    numeric: true,
    width: 150,
    cell: ({ default_discount_percent }) => `${(default_discount_percent ?? 0).toFixed(2)}%`,
  },
  {
    key: 'is_default',
    header: 'Default',
    width: 100,
    hideOnPhone: 'entirely',
    value: ({ is_default }) => (is_default ? 'Yes' : '—'),
  },
  ACTIVE_COLUMN,
]

const REFRESHED = ['price_levels']

export default function PriceLevelsPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <PriceLevels tenantId={tenantId} /> : null
}

function PriceLevels({ tenantId }: { tenantId: string }) {
  const { forCompany: mayChange } = useMayDecide(tenantId)
  const { data, error, refetch } = useQuery(priceLevelsQuery(tenantId))
  const { open, openNew } = useOpenRecord()
  const deletion = useSave(({ id }: PriceLevel) => deleteRow('price_levels', id), {
    success: 'Deleted',
    refresh: REFRESHED,
  })

  async function remove(level: PriceLevel) {
    try {
      if (await agreesToDelete(level, await countMembers(level.id))) deletion.mutate(level)
    } catch (error) {
      notify.error(error)
    }
  }

  return (
    <>
      <DataTable
        title="Price Levels"
        columns={COLUMNS}
        rows={data}
        error={error}
        onRetry={refetch}
        onRowClick={({ id }) => open(id)}
        rowMenu={
          mayChange
            ? (level) => [
                { label: 'Edit', onSelect: () => open(level.id) },
                { label: 'Delete', onSelect: () => remove(level), destructive: true },
              ]
            : undefined
        }
        actions={
          mayChange && (
            <Button onClick={openNew}>
              <Plus /> New Level
            </Button>
          )
        }
        empty={{
          title: 'No price levels',
          description: 'Create Retail / Wholesale / VIP tiers',
          action: mayChange ? { label: 'New Level', onClick: openNew } : undefined,
        }}
      />
      <RecordDialog
        name="price level"
        queryKey={['price_levels', tenantId]}
        read={(id) => readPriceLevel(tenantId, id)}
        className="sm:max-w-3xl"
      >
        {(level) => <PriceLevelForm tenantId={tenantId} level={level} readOnly={!mayChange} />}
      </RecordDialog>
    </>
  )
}

const agreesToDelete = ({ name }: PriceLevel, members: number) =>
  confirm({
    title: `Delete "${name}"?`,
    consequence:
      members === 0
        ? 'No customer pays by it. Its prices go with it.'
        : `${members === 1 ? 'One customer pays' : `${count(members)} customers pay`} by it and will pay the usual prices. Its own prices go with it.`,
    action: 'Delete',
    destructive: true,
  })
