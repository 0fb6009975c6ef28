import { Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { deleteRow } from '@/core/writes'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'

interface StructureRow {
  id: string
  is_active: boolean
}

interface StructureListProps<Row extends StructureRow> {
  table: 'hr_departments' | 'hr_positions' | 'hr_cost_centres'
  /** "Cost Centre" */
  name: string
  found: { data?: Row[]; error: unknown; refetch: () => unknown }
  columns: readonly DataColumn<Row>[]
  nameOf: (row: Row) => string
  mayAdd: boolean
  mayChange: (row: Row) => boolean
  /** The `RecordForm` of a row, or of a new one. */
  form: (row: Row | null) => ReactNode
}

/** One of the lists by which employees are sorted. */
export function StructureList<Row extends StructureRow>(props: StructureListProps<Row>) {
  const { table, name, found, columns, nameOf, mayAdd, mayChange, form } = props
  const [opened, setOpened] = useState<Row | 'new' | null>(null)
  const deletion = useSave((id: string) => deleteRow(table, id), { success: 'Deleted', refresh: [table] })
  const plural = `${name}s`

  const state: DataColumn<Row> = {
    key: 'status',
    header: 'Status',
    width: 110,
    hideOnPhone: true,
    value: (row) => (row.is_active ? 'Active' : 'Inactive'),
    cell: (row) => <State>{row.is_active ? 'Active' : 'Inactive'}</State>,
  }
  return (
    <>
      <DataTable
        label={plural}
        fill
        rows={found.data}
        error={found.error}
        onRetry={found.refetch}
        columns={[...columns, state]}
        onRowClick={(row) => mayChange(row) && setOpened(row)}
        rowMenu={(row) =>
          mayChange(row)
            ? [
                { label: 'Edit', onSelect: () => setOpened(row) },
                {
                  label: 'Delete',
                  destructive: true,
                  onSelect: async () => {
                    const isAgreed = await confirm({
                      title: `Delete ${nameOf(row)}?`,
                      consequence: 'As long as an employee has it, it can only be made inactive.',
                      action: 'Delete',
                      destructive: true,
                    })
                    if (isAgreed) deletion.mutate(row.id)
                  },
                },
              ]
            : []
        }
        empty={{ title: `No ${plural.toLowerCase()} yet` }}
        actions={
          mayAdd && (
            <Button size="sm" onClick={() => setOpened('new')}>
              <Plus />
              New {name}
            </Button>
          )
        }
      />
      <FormDialog open={opened !== null} onClose={() => setOpened(null)} refresh={[table]}>
        {opened && form(opened === 'new' ? null : opened)}
      </FormDialog>
    </>
  )
}
