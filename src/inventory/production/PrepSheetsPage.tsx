import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { count, dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Select } from '@/ui/fields/Select'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { NotHere } from '@/ui/record/NotHere'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSave } from '@/ui/record/useSave'
import { PrepSheetForm } from './PrepSheetForm'
import {
  createPrepSheet,
  PREP_SHEET_TYPES,
  type PrepSheet,
  prepSheetsOf,
  readPrepSheet,
  sheetTypeLabel,
} from './prepSheets'

export default function PrepSheetsPage() {
  const { id, close } = useOpenRecord()
  return id ? <Opened key={id} id={id} onClose={close} /> : <Sheets />
}

function Opened({ id, onClose }: { id: string; onClose: () => void }) {
  const { data, error, refetch } = useQuery({
    queryKey: ['prep_sheets', 'one', id],
    queryFn: () => readPrepSheet(id),
    // Its form begins with what stands there now, and not with what stood there when it was last open.
    gcTime: 0,
  })
  if (data) return <PrepSheetForm sheet={data} />
  if (data === null) {
    return <NotHere name="sheet" action={{ label: 'All sheets', onClick: onClose }} />
  }
  return error ? (
    <LoadError what="The sheet" error={error} onRetry={refetch} />
  ) : (
    <Skeleton className="h-64" />
  )
}

const COLUMNS: DataColumn<PrepSheet>[] = [
  {
    key: 'sheet_type',
    header: 'Sheet',
    sortable: false,
    cell: ({ sheet_type }) => sheetTypeLabel(sheet_type),
  },
  {
    key: 'created_at',
    header: 'Begun',
    width: 180,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
  {
    key: 'items',
    header: 'Items',
    width: 90,
    numeric: true,
    sortable: false,
    cell: ({ items }) => count(items[0]?.count ?? 0),
  },
]

function Sheets() {
  const { tenantId = '', branchId = '' } = usePortalContext().context
  const { open } = useOpenRecord()
  const [type, setType] = useState(PREP_SHEET_TYPES[0]!.value)
  const { mutate, isPending } = useSave(() => createPrepSheet({ tenantId, branchId }, type), {
    success: 'Sheet created — add items below',
    failure: 'Failed to create sheet',
    refresh: ['prep_sheets'],
    onSaved: open,
  })
  return (
    <DataTable
      title="Prep & Count Sheets"
      source={useMemo(() => prepSheetsOf(branchId), [branchId])}
      columns={COLUMNS}
      filters={[
        { key: 'sheet_type', label: 'Sheet', kind: 'choice', options: PREP_SHEET_TYPES },
        { key: 'created_at', label: 'Begun', kind: 'days' },
      ]}
      defaultSort={{ key: 'created_at', direction: 'desc' }}
      onRowClick={({ id }) => open(id)}
      empty={{
        title: 'Daily portioning tracker',
        description:
          'What was there at opening, what was prepared, issued and wasted, and what is left at closing. It changes no stock.',
      }}
      actions={
        <>
          <Select
            aria-label="Kind of sheet"
            className="w-48 max-sm:w-36"
            options={PREP_SHEET_TYPES}
            value={type}
            onValueChange={setType}
          />
          <Button disabled={isPending || !branchId} onClick={() => mutate()}>
            New Sheet
          </Button>
        </>
      }
    />
  )
}
