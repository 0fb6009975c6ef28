/*
 * Offers the free tables of a branch, and optionally its waiters, for moving the order on the
 * screen, and hands the choice to the caller's onTransfer. The outer component is just the
 * dialog's frame. The inner one reads floor and staff through queries, keeps the choice in its own
 * state and works out the target table anew at each render. The dialog closes itself after a
 * transfer only when onTransfer resolves to true, so a refused one leaves the choice standing for
 * another try.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { readOfflineRoster } from '@/device/staff/offlineRoster'
import { TableName } from '@/floor/drawing/TableName'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import { Badge } from '@/ui/figures/Badge'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { byNumber, type FloorTable, isFree, useFloor } from './floor'

interface TransferProps {
  branchId: string
  /**
   * Shown as the badge and left out of the choices. Without it there is no badge, and every free
   * table is offered.
   */
  currentTableNumber?: string | null
  /** True when the order is at the new table. */
  onTransfer: (table: FloorTable, waiterId?: string) => Promise<boolean>
}

interface TransferTableDialogProps extends TransferProps {
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** Moves the order on the screen to a free table, and to another waiter where one is chosen. */
export function TransferTableDialog({ open, onOpenChange, ...props }: TransferTableDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent {...TAKES_NO_SCANS} className="h-176 max-w-3xl" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle className="flex flex-wrap items-center gap-x-3 gap-y-1">
            Transfer Table
            {props.currentTableNumber && (
              <Badge variant="secondary" className="text-sm">
                From: Table {props.currentTableNumber}
              </Badge>
            )}
          </DialogTitle>
        </DialogHeader>
        <Transfer {...props} onDone={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

const KEEP = ''

function Transfer({
  branchId,
  currentTableNumber,
  onTransfer,
  onDone,
}: TransferProps & { onDone: () => void }) {
  const { data: floor, error, refetch } = useFloor(branchId)
  // While the roster loads, or if it can't be read, the list is empty and the select offers only
  // to keep the current staff.
  const { data: staff = [] } = useQuery({
    queryKey: ['branch-staff', branchId],
    // Only the waiters are cached under this key, so another query that uses it has to return the
    // same list.
    queryFn: async () => (await readOfflineRoster(branchId)).waiters,
  })
  // Holds the id and not the row, because the floor is read again every 15 seconds and a kept row
  // would grow old.
  const [tableId, setTableId] = useState<string | null>(null)
  const [waiterId, setWaiterId] = useState(KEEP)
  const [isRunning, setRunning] = useState(false)
  // Undefined until a floor has arrived, which keeps "No available tables" from showing during
  // loading. The filter makes a new array, so the sort doesn't reorder the tables in the query's
  // cache.
  const tables = floor?.tables
    .filter((table) => isFree(table) && table.table_number !== currentTableNumber)
    .sort(byNumber)
  // A chosen table that another till takes drops out of the list at the next read: the target is
  // then undefined and the button disabled.
  const target = tables?.find(({ id }) => id === tableId)

  async function transfer(table: FloorTable) {
    setRunning(true)
    // The button is released after a failure too. A rejection skips onDone.
    const isDone = await onTransfer(table, waiterId || undefined).finally(() => setRunning(false))
    if (isDone) onDone()
  }

  // A failed refresh doesn't replace tables that are already there: the error shows only while no
  // floor is known.
  return (
    <>
      <DialogBody className="grid content-start gap-3">
        <h3 className="font-medium">Select Target Table</h3>
        {error && !floor && <LoadError what="The tables" error={error} onRetry={refetch} />}
        {tables?.length === 0 && <p className="text-muted-foreground">No available tables</p>}
        <div className="grid grid-cols-2 gap-2 sm:grid-cols-4">
          {!floor && !error && [0, 1, 2, 3].map((at) => <Skeleton key={at} className="h-22" />)}
          {tables?.map((table) => (
            <Button
              key={table.id}
              variant="outline"
              instantTouch={false}
              aria-pressed={table.id === tableId}
              className="h-22 min-w-0 flex-col gap-0 px-2"
              onClick={() => setTableId(table.id)}
            >
              <TableName name={table.table_number} className="text-2xl leading-7" />
              <span className="font-normal text-sm">{table.capacity || '?'} seats</span>
            </Button>
          ))}
        </div>
      </DialogBody>
      <DialogFooter className="items-end sm:justify-between">
        <Field label="Reassign Staff (optional)" className="flex-1">
          {(aria) => (
            <Select
              {...aria}
              value={waiterId}
              onValueChange={setWaiterId}
              options={[
                { value: KEEP, label: 'Keep current staff' },
                ...staff.map(({ id, full_name }) => ({ value: id, label: full_name || 'Staff' })),
              ]}
            />
          )}
        </Field>
        <Button size="lg" disabled={!target || isRunning} onClick={() => target && void transfer(target)}>
          Transfer to Table {target?.table_number ?? '...'}
        </Button>
      </DialogFooter>
    </>
  )
}
