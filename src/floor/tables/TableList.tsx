import { useQuery } from '@tanstack/react-query'
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { deleteRow, updateExpected } from '@/core/writes'
import { counted } from '@/shared/counted'
import { groupBy } from '@/shared/groupBy'
import { Button } from '@/ui/Button'
import { Select } from '@/ui/fields/Select'
import { Badge, type BadgeVariant } from '@/ui/figures/Badge'
import { confirm } from '@/ui/layers/confirm'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { TableForm } from './TableForm'
import { type PosTable, tablesQuery } from './tables'

interface TableListProps {
  branchId: string
  /** Everybody else only says how a table stands. */
  mayEdit: boolean
}

/** Tills seat and free tables while the list is looked at. */
const READ_EVERY_MS = 15_000

export function TableList({ branchId, mayEdit }: TableListProps) {
  const {
    data: tables,
    error,
    refetch,
  } = useQuery({
    ...tablesQuery(branchId),
    refetchInterval: READ_EVERY_MS,
  })
  const [edited, setEdited] = useState<PosTable | 'new' | null>(null)
  if (!tables) {
    return error ? (
      <LoadError what="The tables" error={error} onRetry={refetch} />
    ) : (
      <Skeleton className="h-96" />
    )
  }
  const groups = groupBy(tables, ({ floor_section }) => floor_section || 'Main')
  return (
    <div className="grid gap-4">
      {mayEdit && (
        <Button className="justify-self-end" onClick={() => setEdited('new')}>
          <Plus />
          Add Table
        </Button>
      )}
      {tables.length === 0 && (
        <EmptyState title="No tables added yet." description='Click "Add Table" to get started.' />
      )}
      {[...groups].map(([name, group]) => (
        <Section key={name} title={name} note={counted(group.length, 'table')}>
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(15rem,1fr))] gap-3">
            {group.map((table) => (
              <TableCard key={table.id} table={table} onEdit={mayEdit ? () => setEdited(table) : null} />
            ))}
          </ul>
        </Section>
      ))}
      <FormDialog open={edited !== null} onClose={() => setEdited(null)}>
        <TableForm branchId={branchId} tables={tables} table={edited === 'new' ? null : edited} />
      </FormDialog>
    </div>
  )
}

const STATUSES = [
  { value: 'available', label: 'Available' },
  { value: 'occupied', label: 'Occupied' },
  { value: 'reserved', label: 'Reserved' },
  { value: 'cleaning', label: 'Cleaning' },
]

const TINTS: Readonly<Record<string, BadgeVariant>> = {
  available: 'success',
  occupied: 'destructive',
  reserved: 'warning',
  cleaning: 'secondary',
}

function TableCard({ table, onEdit }: { table: PosTable; onEdit: (() => void) | null }) {
  const { id, table_number, capacity, status } = table
  const changing = useSave((next: string) => updateExpected('pos_tables', id, { status }, { status: next }), {
    failure: 'Failed to update status',
    refresh: ['pos_tables'],
  })
  const deletion = useSave(() => deleteRow('pos_tables', id), {
    success: 'Table deleted successfully!',
    failure: 'Failed to delete table',
    refresh: ['pos_tables'],
  })
  async function remove() {
    const isAgreed = await confirm({
      title: 'Are you sure you want to delete this table?',
      consequence: `Table ${table_number} leaves the list, the floor plan and the tills.`,
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) deletion.mutate()
  }
  return (
    <li className="grid grid-cols-1 gap-2 rounded-lg border p-3">
      <div className="flex items-baseline gap-2">
        <span className="min-w-0 truncate font-semibold">{table_number}</span>
        <span className="mr-auto whitespace-nowrap text-muted-foreground text-xs">{capacity} seats</span>
        <Badge variant={TINTS[status] ?? 'outline'}>{status}</Badge>
      </div>
      <div className="flex gap-2">
        <Select
          aria-label={`Status of table ${table_number}`}
          placeholder="Set status"
          className="h-control-sm min-w-0 flex-1"
          disabled={changing.isPending}
          options={STATUSES}
          value={status}
          onValueChange={(next) => changing.mutate(next)}
        />
        {onEdit && (
          <>
            <Button variant="outline" size="sm" aria-label={`Edit table ${table_number}`} onClick={onEdit}>
              Edit
            </Button>
            <Button
              variant="outline"
              size="icon"
              className="size-control-sm"
              aria-label={`Delete table ${table_number}`}
              disabled={deletion.isPending}
              onClick={remove}
            >
              <Trash2 />
            </Button>
          </>
        )}
      </div>
    </li>
  )
}
