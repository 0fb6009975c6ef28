/*
 * Lists the stock points of the current branch and lets managers add and remove them. The portal
 * context gives tenant and branch, the rows come from a query, and both the removal and the form
 * refresh stock_points so that the table follows. Adding goes through a dialog with a form of its
 * own, and removing has to be agreed to first. A point that exists can't be edited here.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import {
  addStockPoint,
  removeStockPoint,
  STOCK_POINT_TYPES,
  type StockPoint,
  stockPointSchema,
  stockPointsQuery,
} from './stockPoints'

const COLUMNS: DataColumn<StockPoint>[] = [
  { key: 'name', header: 'Name', searchable: true },
  {
    key: 'location_type',
    header: 'Type',
    // A type that isn't among the known ones is shown as it is stored, and a missing one as a
    // dash.
    value: ({ location_type: type }) =>
      STOCK_POINT_TYPES.find(({ value }) => value === type)?.label ?? type ?? '—',
  },
  {
    key: 'is_active',
    header: 'Status',
    width: 100,
    hideOnPhone: true,
    cell: ({ is_active }) => <State>{is_active ? 'Active' : 'Inactive'}</State>,
  },
]

export default function StockPointsPage() {
  // Where the context leaves them undefined they become empty strings, since the query and the
  // form take strings.
  const { tenantId = '', branchId = '' } = usePortalContext().context
  const { data, error, refetch } = useQuery(stockPointsQuery(branchId))
  // Decides on both the button to add and the Remove in the menu of each row.
  const mayManage = isManagerRole(useAuth().userRole)
  const [isAdding, setAdding] = useState(false)
  const { mutate } = useSave(removeStockPoint, { success: 'Stock point removed', refresh: ['stock_points'] })
  async function remove({ id, name }: StockPoint) {
    // The removal waits for the answer: nothing goes to the backend unless the user agrees.
    const agreed = await confirm({
      title: `Remove ${name}?`,
      consequence: 'It goes from this list. No stock changes.',
      action: 'Remove',
      destructive: true,
    })
    if (agreed) mutate(id)
  }
  return (
    <>
      <DataTable
        title="Stock Points"
        rows={data}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        defaultSort={{ key: 'name', direction: 'asc' }}
        rowMenu={(point) => [
          mayManage && { label: 'Remove', destructive: true, onSelect: () => remove(point) },
        ]}
        empty={{
          title: 'No stock points defined.',
          description: 'Add locations to track front-stock independently.',
        }}
        actions={
          mayManage && (
            <Button onClick={() => setAdding(true)}>
              <Plus />
              Add Stock Point
            </Button>
          )
        }
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)}>
        <NewPoint place={{ tenantId, branchId }} />
      </FormDialog>
    </>
  )
}

/**
 * The type of place is taken from addStockPoint, so that the two can't drift apart.
 */
function NewPoint({ place }: { place: Parameters<typeof addStockPoint>[0] }) {
  // A point starts as front_stock, so the name is all that has to be typed. Without one the form
  // counts as incomplete.
  const form = useRecordForm({
    schema: stockPointSchema,
    record: { location_type: 'front_stock' },
    save: addStockPoint(place),
    success: 'Stock point added',
    refresh: ['stock_points'],
  })
  return (
    <RecordForm
      form={form}
      title="Add Stock Point"
      saveLabel="Add Location"
      savingLabel="Adding..."
      incomplete={!form.watch('name')}
    >
      <FormField control={form.control} name="name" label="Name">
        {(field) => <Input {...field} placeholder="Location name (e.g., Bar 1)" />}
      </FormField>
      <FormField control={form.control} name="location_type" label="Type">
        {(field) => <Select {...field} options={STOCK_POINT_TYPES} />}
      </FormField>
    </RecordForm>
  )
}
