/*
 * Lets the receiving side confirm what arrived of a transfer, line by line, in a dialog.
 * ReceiveTransfer owns the dialog and Lines owns what was typed; a shared ref lets the dialog ask
 * Lines whether it may close. Lines reads the transfer's lines and its units, works out sent and
 * received for each line, and passes them to ArrivedLine, which reports edits back through
 * callbacks. Only departures from a full receipt are kept as typed state. Confirming sends a
 * quantity for every line together with the ids of the missing units.
 */
import { useQuery } from '@tanstack/react-query'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { documentUnitsQuery, type NamedUnit } from '@/inventory/lines/stockUnits'
import { figure } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { NumberField } from '@/ui/fields/NumberField'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import { receiveTransfer, type Transfer, type TransferLine, transferLinesQuery } from './transfers'
import { MOVED_BY_TRANSFERS } from './useTransferSteps'

interface ReceiveTransferProps {
  /** Closed without one. */
  transfer: Transfer | null
  onClose: () => void
}

export function ReceiveTransfer({ transfer, onClose }: ReceiveTransferProps) {
  // Holds the question to ask before closing. It starts with one that agrees at once, because
  // there is nothing to lose until Lines has put its own in place.
  const guard = useRef<() => Promise<boolean>>(async () => true)
  // Both the dialog's own closing and the Cancel button come through here. A finished receipt
  // calls onClose directly and is not asked about.
  async function leave() {
    if (await guard.current()) onClose()
  }
  return (
    <Dialog open={transfer !== null} onOpenChange={(open) => open || void leave()}>
      <DialogContent className="sm:max-w-2xl">
        <DialogHeader>
          <DialogTitle>{`Receive ${transfer?.transfer_number ?? ''}`}</DialogTitle>
          <DialogDescription>
            Confirm the quantity actually received per line. Short quantities are returned to the source
            branch automatically.
          </DialogDescription>
        </DialogHeader>
        {transfer && <Lines transfer={transfer} guard={guard} onDone={onClose} onLeave={leave} />}
      </DialogContent>
    </Dialog>
  )
}

interface Arrived {
  /** By line. What nobody has touched arrived whole. */
  quantities: Readonly<Record<string, number | null>>
  /**
   * Ids of unticked units, from all lines together. A unit that is not listed counts as arrived.
   */
  missingUnits: readonly string[]
}

/**
 * Compared by identity to tell whether anything was typed, so the initial state must be this very
 * object. Each edit builds a new one, which means that typing a figure and then putting the old
 * one back still counts as typed.
 */
const NOTHING_TYPED: Arrived = { quantities: {}, missingUnits: [] }

interface LinesProps {
  transfer: Transfer
  /** Asks before what was typed is thrown away. */
  guard: RefObject<() => Promise<boolean>>
  onDone: () => void
  onLeave: () => void
}

function Lines({ transfer, guard, onDone, onLeave }: LinesProps) {
  const [typed, onType] = useState(NOTHING_TYPED)
  const { mayLeave, letGo } = useLeaveGuard(typed !== NOTHING_TYPED)
  // The dialog is closed from the parent, but only this component knows what was typed. Keeping
  // the ref up to date lets leave ask the current question without the parent holding that state.
  useEffect(() => {
    guard.current = mayLeave
  }, [guard, mayLeave])
  const { data: lines, ...reading } = useQuery(transferLinesQuery(transfer.id))
  const { data: units, ...readingUnits } = useQuery(documentUnitsQuery('transfer', transfer.id))
  // If both reads fail, the error of the lines is the one shown.
  const error = reading.error ?? readingUnits.error
  const { mutate, isPending } = useSave(receiveTransfer, {
    success: { title: 'Received', description: `${transfer.transfer_number} marked as received.` },
    failure: 'Failed to receive',
    refresh: MOVED_BY_TRANSFERS,
    // Lets go of the guard before closing, as the figures typed here have now been saved.
    onSaved() {
      letGo()
      onDone()
    },
  })
  // Stays empty until both lines and units are read. A line whose units were not yet known would
  // pass for one that is counted by quantity, and that would give the wrong input and the wrong
  // total.
  const arrived = (units && lines ? lines : []).map((line) => {
    const own = units!.filter(({ doc_line_id }) => doc_line_id === line.id)
    const sent = line.quantity_sent ?? 0
    const isCounted = own.length === 0
    // Lines without units are counted by the typed figure, the others by their ticked units. For 5
    // sent, an untouched line gives 5, a typed 3 gives 3, and an emptied field gives 0. The test
    // with "in" is what tells the emptied field, stored as null, from the untouched one. With 3
    // units and one of them unticked, received is 2.
    const received = isCounted
      ? line.id in typed.quantities
        ? (typed.quantities[line.id] ?? 0)
        : sent
      : own.filter(({ unitId }) => !typed.missingUnits.includes(unitId)).length
    return { line, units: own, sent, received }
  })
  const isRead = lines !== undefined && units !== undefined
  // Reads both again, whichever of the two failed, since the table needs both.
  const readAgain = () => Promise.all([reading.refetch(), readingUnits.refetch()])
  const isShort = arrived.some(({ sent, received }) => received < sent)
  // Confirming is blocked while any line has more received than sent. A shortage does not block it
  // and only changes the text in the footer.
  const isTooMuch = arrived.some(({ sent, received }) => received > sent)
  return (
    <>
      <DialogBody>
        {error && <LoadError what="The list of items" error={error} onRetry={readAgain} />}
        {!isRead && !error && <Skeleton className="h-24" />}
        {isRead && (
          <Table>
            <TableHeader>
              <TableRow>
                <TableHead>Product</TableHead>
                <TableHead numeric>Sent</TableHead>
                <TableHead numeric>Received</TableHead>
                <TableHead numeric>Short</TableHead>
              </TableRow>
            </TableHeader>
            <TableBody>
              {arrived.map((row) => (
                <ArrivedLine
                  key={row.line.id}
                  {...row}
                  onQuantity={(quantity) =>
                    onType({ ...typed, quantities: { ...typed.quantities, [row.line.id]: quantity } })
                  }
                  onUnit={(unitId, isThere) =>
                    onType({
                      ...typed,
                      missingUnits: isThere
                        ? typed.missingUnits.filter((id) => id !== unitId)
                        : [...typed.missingUnits, unitId],
                    })
                  }
                  missingUnits={typed.missingUnits}
                  typed={typed.quantities[row.line.id]}
                />
              ))}
            </TableBody>
          </Table>
        )}
      </DialogBody>
      <DialogFooter>
        <p className="text-muted-foreground sm:mr-auto sm:self-center">
          {isShort ? 'Short qty will be returned to source.' : 'All lines fully received.'}
        </p>
        <Button variant="outline" disabled={isPending} onClick={onLeave}>
          Cancel
        </Button>
        <Button
          disabled={isPending || isTooMuch || arrived.length === 0}
          onClick={() =>
            mutate({
              transferId: transfer.id,
              lines: arrived.map(({ line, received }) => ({ id: line.id, quantity: received })),
              missingUnits: typed.missingUnits,
            })
          }
        >
          {isPending ? 'Receiving...' : 'Confirm Receipt'}
        </Button>
      </DialogFooter>
    </>
  )
}

/**
 * What a row needs in order to show one line; edits go up through the two callbacks and the row
 * keeps no state.
 */
interface ArrivedLineProps {
  line: TransferLine
  units: readonly NamedUnit[]
  sent: number
  received: number
  /** Null while the field is empty, which counts as nothing received. */
  typed: number | null | undefined
  /**
   * The ids for the whole transfer, not just for this line; each checkbox looks up its own.
   */
  missingUnits: readonly string[]
  onQuantity: (quantity: number | null) => void
  onUnit: (unitId: string, isThere: boolean) => void
}

/**
 * With units, the received cell is a plain count and a second row spans the four columns with one
 * checkbox per unit. Without units, the cell is a field. There undefined shows the sent quantity,
 * while null leaves the field empty, so that clearing it does not bring the old figure back. For 5
 * sent and 3.5 received, the last cell shows −1.5.
 */
function ArrivedLine(props: ArrivedLineProps) {
  const { line, units, sent, received, typed, missingUnits, onQuantity, onUnit } = props
  const name = line.products?.name ?? '—'
  return (
    <>
      <TableRow>
        <TableCell>{name}</TableCell>
        <TableCell numeric>{figure(sent)}</TableCell>
        <TableCell numeric>
          {units.length > 0 ? (
            received
          ) : (
            <NumberField
              aria-label={`Received of ${name}`}
              className="ml-auto w-20"
              min={0}
              max={sent}
              decimals={3}
              trimZeros
              value={typed === undefined ? sent : typed}
              onValueChange={onQuantity}
            />
          )}
        </TableCell>
        <TableCell numeric className={received < sent ? 'text-warning' : undefined}>
          {received < sent ? `−${figure(sent - received)}` : '0'}
        </TableCell>
      </TableRow>
      {units.length > 0 && (
        <tr>
          <td colSpan={4} className="border-b px-3 py-2">
            <div className="flex flex-wrap gap-x-6 gap-y-2">
              {units.map(({ unitId, label }) => (
                <Field key={unitId} inline label={label}>
                  {(aria) => (
                    <Checkbox
                      {...aria}
                      checked={!missingUnits.includes(unitId)}
                      onCheckedChange={(isThere) => onUnit(unitId, isThere === true)}
                    />
                  )}
                </Field>
              ))}
            </div>
          </td>
        </tr>
      )}
    </>
  )
}
