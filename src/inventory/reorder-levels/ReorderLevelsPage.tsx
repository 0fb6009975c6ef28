import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { figure } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { NumberField } from '@/ui/fields/NumberField'
import { Switch } from '@/ui/fields/Switch'
import { State } from '@/ui/figures/State'
import { useDraft } from '@/ui/record/drafts'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import {
  isBelowMinimum,
  type LevelChanges,
  type LevelValues,
  levelStatus,
  type ReorderLevel,
  reorderLevels,
  saveLevels,
} from './reorderLevels'

const NEEDS = { 'Below Min': 'now', OK: undefined, 'Not set': undefined } as const

const NO_CHANGES: LevelChanges = new Map()

/** When a branch orders again, and how much. */
export default function ReorderLevelsPage() {
  const { tenantId = '', branchId = '' } = usePortalContext().context
  const { userRole } = useAuth()
  const mayEdit = isManagerRole(userRole)
  const { data: rows, error, refetch } = useQuery({ ...reorderLevels(branchId), enabled: Boolean(branchId) })
  const [draft, setChanges] = useDraft<LevelChanges>('levels', branchId)
  const changes = draft ?? NO_CHANGES
  useLeaveGuard(changes.size > 0)
  const { mutate, isPending } = useSave(() => saveLevels({ tenantId, branchId }, rows ?? [], changes), {
    success: 'Reorder levels saved',
    refresh: ['reorder_levels', 'branch_stock', 'stock_list'],
    onSaved: () => setChanges(null),
  })
  const columns = useMemo(() => {
    const change = (id: string, values: Partial<LevelValues>) =>
      setChanges((before) => new Map(before).set(id, { ...before?.get(id), ...values }))
    return columnsFor(changes, mayEdit && !isPending ? change : null)
  }, [changes, mayEdit, isPending, setChanges])
  const short = rows?.filter((row) => isBelowMinimum({ ...row, ...changes.get(row.id) })).length ?? 0
  return (
    <DataTable
      title="Reorder Levels"
      rows={rows}
      error={error}
      onRetry={refetch}
      columns={columns}
      toolbar={short > 0 && <State needs="now">{`${figure(short)} below minimum`}</State>}
      searchPlaceholder="Search products"
      empty={{ title: 'This branch keeps no stock yet.' }}
      actions={
        mayEdit && (
          <Button disabled={isPending || changes.size === 0} onClick={() => mutate()}>
            {isPending ? 'Saving...' : 'Save All'}
          </Button>
        )
      }
    />
  )
}

type Change = (id: string, values: Partial<LevelValues>) => void
type Figure = Exclude<keyof LevelValues, 'auto_po'>

function columnsFor(changes: LevelChanges, onChange: Change | null): DataColumn<ReorderLevel>[] {
  const current = (row: ReorderLevel): ReorderLevel => ({ ...row, ...changes.get(row.id) })
  const figureOf = (key: Figure, header: string): DataColumn<ReorderLevel> => ({
    key,
    header,
    numeric: true,
    width: 120,
    cell: (row) =>
      onChange ? (
        <NumberField
          aria-label={`${header} of ${row.name}`}
          className="h-control-sm"
          decimals={3}
          trimZeros
          min={0}
          value={current(row)[key]}
          onValueChange={(value) => onChange(row.id, { [key]: value })}
        />
      ) : (
        figure(current(row)[key] ?? 0)
      ),
  })
  return [
    { key: 'name', header: 'Product', searchable: true },
    { key: 'stock', header: 'Current', numeric: true, width: 100, cell: ({ stock }) => figure(stock) },
    figureOf('min_level', 'Min'),
    figureOf('max_level', 'Max'),
    figureOf('reorder_qty', 'Reorder Qty'),
    figureOf('lead_days', 'Lead Days'),
    {
      key: 'auto_po',
      header: 'Auto PO',
      hint: 'Kept on record. Orders are made by people, from PO Suggestions.',
      width: 115,
      cell: (row) => (
        <Switch
          aria-label={`Auto PO for ${row.name}`}
          checked={current(row).auto_po}
          disabled={!onChange}
          onCheckedChange={(auto_po) => onChange?.(row.id, { auto_po })}
        />
      ),
    },
    {
      key: 'status',
      header: 'Status',
      width: 124,
      hideOnPhone: true,
      value: (row) => levelStatus(current(row)),
      cell: (row) => {
        const status = levelStatus(current(row))
        return <State needs={NEEDS[status]}>{status}</State>
      },
    },
  ]
}
