/*
 * Lists a branch's stock adjustments, newest first, and opens the form for a new one in a dialog.
 * `adjustmentsOf` supplies the rows and `COLUMNS` turns each into text, with a fallback where a
 * value is absent. Type labels and the type filter share `ADJUSTMENT_TYPES` with the form, so a
 * new type needs adding in one place.
 */
import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { dateTime, figure } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormDialog } from '@/ui/record/FormDialog'
import { AdjustmentForm } from './AdjustmentForm'
import { ADJUSTMENT_TYPES, type Adjustment, adjustmentsOf } from './adjustments'

const COLUMNS: DataColumn<Adjustment>[] = [
  {
    key: 'product',
    header: 'Product',
    sortable: false,
    cell: ({ products }) => products?.name ?? 'Unknown Product',
  },
  {
    key: 'adjustment_type',
    header: 'Type',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    // A type that isn't in the list shows its raw value, and none at all a dash.
    cell: ({ adjustment_type: type }) =>
      ADJUSTMENT_TYPES.find(({ value }) => value === type)?.label ?? type ?? '—',
  },
  {
    key: 'reason_code',
    header: 'Reason',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    // EXPIRED with the note "two boxes" reads "EXPIRED: two boxes"; either one alone stands
    // without the colon. With neither, the join gives an empty text and not null, hence `||` for
    // the dash.
    cell: ({ reason_code, notes }) => [reason_code, notes].filter(Boolean).join(': ') || '—',
  },
  {
    key: 'person',
    header: 'By',
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ profiles }) => profiles?.full_name ?? '—',
  },
  {
    key: 'created_at',
    header: 'Date',
    width: 170,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
  {
    key: 'quantity_change',
    header: 'Change',
    width: 100,
    numeric: true,
    sortable: false,
    // Gains get their plus sign here, so that they stand out from losses by more than colour.
    cell: ({ quantity_change: change }) => (
      <span className={change > 0 ? 'text-success' : 'text-destructive'}>
        {change > 0 ? `+${figure(change)}` : figure(change)}
      </span>
    ),
  },
]

export default function WasteAdjustmentsPage() {
  // Without a branch in the context the id is an empty text, so the query and the form still
  // receive a string.
  const { branchId = '' } = usePortalContext().context
  // Opening the dialog renders the page again; the memoised source stays the same function
  // meanwhile and changes only with the branch.
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <DataTable
        title="Waste & Stock Adjustments"
        label="Recent Adjustments"
        named
        source={useMemo(() => adjustmentsOf(branchId), [branchId])}
        columns={COLUMNS}
        filters={[
          { key: 'adjustment_type', label: 'Type', kind: 'choice', options: ADJUSTMENT_TYPES },
          { key: 'created_at', label: 'Date', kind: 'days' },
        ]}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        empty={{ title: 'No adjustments recorded yet' }}
        actions={
          <Button onClick={() => setOpen(true)}>
            <Plus />
            Record Adjustment
          </Button>
        }
      />
      <FormDialog open={isOpen} onClose={() => setOpen(false)}>
        <AdjustmentForm branchId={branchId} />
      </FormDialog>
    </>
  )
}
