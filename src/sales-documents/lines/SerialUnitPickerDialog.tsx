/*
 * Lets somebody tick serial-numbered units in a table and hands the chosen ids back in one go. The
 * rows come from unitsQuery, while the ticks live in a set of their own and are joined to the rows
 * at render. Nothing reaches the caller before the Select button calls onDone; closing or
 * cancelling drops the ticks and leaves the line as it was.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { DataTable } from '@/ui/dataTable/DataTable'
import { CheckMark } from '@/ui/fields/Checkbox'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { unitsQuery } from './goods'

interface SerialUnitPickerDialogProps {
  tenantId: string
  branchId: string | null
  productId: string
  /**
   * The starting ticks. What onDone returns is the complete new selection, not the difference from
   * these.
   */
  selected: readonly string[]
  /** A client who brings goods back: then his are offered. */
  returnedBy?: string
  onClose: () => void
  onDone: (unitIds: string[]) => void
}

/** Which of the goods with serial numbers the client gets. */
export function SerialUnitPickerDialog(props: SerialUnitPickerDialogProps) {
  const { tenantId, branchId, productId, selected, returnedBy, onClose, onDone } = props
  // The set is filled from selected on the first render and doesn't follow it later. LinePicks
  // mounts the dialog anew at each opening, which is what brings the ticks up to date. An id whose
  // unit isn't among the rows stays in the set, and counts in the button and the result.
  const [ticked, setTicked] = useState<ReadonlySet<string>>(() => new Set(selected))
  const { data, error, refetch } = useQuery(unitsQuery({ tenantId, branchId, productId }, returnedBy))
  // Without a branch the query is disabled and its data would stay undefined. The empty list tells
  // the table that there are no rows.
  const units = branchId ? data : []

  function toggle(id: string) {
    // A copy, since React skips the render when it is given the same set again.
    const next = new Set(ticked)
    // delete answers whether the id was there, so one call both unticks and tells if a tick is
    // due. From {a, b}, a click on a leaves {b}, and a click on c gives {a, b, c}.
    if (!next.delete(id)) next.add(id)
    setTicked(next)
  }

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="sm:max-w-2xl" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>Pick serial-numbered units</DialogTitle>
        </DialogHeader>
        <DialogBody>
          <DataTable
            label="Serial-numbered units"
            inAddress={false}
            rows={units?.map((unit) => ({ ...unit, isTicked: ticked.has(unit.id) }))}
            error={error}
            onRetry={refetch}
            onRowClick={({ id }) => toggle(id)}
            columns={[
              {
                key: 'serial_number',
                header: 'Serial',
                searchable: true,
                cell: ({ isTicked, serial_number }) => (
                  <span className="flex items-center gap-3">
                    <CheckMark checked={isTicked} />
                    {serial_number ?? '—'}
                  </span>
                ),
              },
              {
                key: 'unit_number',
                header: 'Unit #',
                searchable: true,
                width: 140,
                cell: ({ unit_number }) => unit_number ?? '—',
              },
              {
                key: 'condition',
                header: 'Condition',
                width: 120,
                hideOnPhone: true,
                cell: ({ condition }) => condition ?? '—',
              },
            ]}
            empty={{ title: 'No in-stock units for this product at this branch.' }}
          />
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            Cancel
          </Button>
          <Button onClick={() => onDone([...ticked])}>Select {ticked.size}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
