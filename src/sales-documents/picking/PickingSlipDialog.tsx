import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { useController } from 'react-hook-form'
import { figure } from '@/shared/officeText'
import { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { NumberField } from '@/ui/fields/NumberField'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { actOnDocument, DOCUMENT_LISTS } from '../salesDocuments'
import { CancelSlip } from './CancelSlip'
import {
  type PickingSlip,
  type Picks,
  picksOf,
  type SlipLine,
  slipStatusLabel,
  unitLabel,
} from './pickingSlips'

const schema = z.object({ picks: z.custom<Picks>() })

/** Where the picker enters what he took from the shelf. */
export function PickingSlipDialog({ slip }: { slip: PickingSlip }) {
  const client = useQueryClient()
  const [record] = useState(() => ({ id: slip.id, picks: {} }))
  const [isCancelling, setCancelling] = useState(false)
  const form = useRecordForm({
    schema,
    record,
    async save({ values }) {
      try {
        return await actOnDocument({
          action: 'complete_pick',
          slipId: slip.id,
          picks: picksOf(slip.lines, values.picks),
        })
      } catch (error) {
        // Somebody else may have picked the same goods.
        for (const key of DOCUMENT_LISTS) void client.invalidateQueries({ queryKey: [key] })
        throw error
      }
    },
    success: 'Picking slip completed',
    failure: 'Failed to complete slip',
    refresh: DOCUMENT_LISTS,
  })
  const { field } = useController({ control: form.control, name: 'picks' })
  const picks: Picks = field.value
  const isOpen = slip.status === 'open'
  const isEmpty = picksOf(slip.lines, picks).length === 0
  return (
    <>
      <RecordForm
        form={form}
        title={`Picking Slip ${slip.slip_number}`}
        state={<State>{slipStatusLabel(slip.status)}</State>}
        subtitle={`Order ${slip.order?.order_number ?? '—'} · Client ${slip.order?.client?.name ?? '—'}`}
        action={
          isOpen && (
            <Button variant="destructive" onClick={() => setCancelling(true)}>
              Cancel Slip
            </Button>
          )
        }
        readOnly={!isOpen}
        saveLabel="Complete Pick"
        incomplete={isEmpty}
      >
        {slip.cancel_reason && <p>Cancelled: {slip.cancel_reason}</p>}
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead className="max-sm:hidden">#</TableHead>
              <TableHead>Product</TableHead>
              <TableHead numeric>To pick</TableHead>
              {isOpen && (
                <TableHead numeric className="max-sm:hidden">
                  Already picked
                </TableHead>
              )}
              <TableHead numeric>{isOpen ? 'Pick now' : 'Picked'}</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {slip.lines.map((line) => (
              <TableRow key={line.id}>
                <TableCell className="max-sm:hidden">{line.line_no}</TableCell>
                <TableCell>
                  {line.description}
                  {(line.isSerial || line.units.length > 0) && (
                    <Units
                      line={line}
                      isOpen={isOpen}
                      picked={picks[line.id]}
                      onPick={(units) => field.onChange({ ...picks, [line.id]: units })}
                    />
                  )}
                </TableCell>
                <TableCell numeric>{figure(line.qty_to_pick)}</TableCell>
                {isOpen && (
                  <TableCell numeric className="max-sm:hidden">
                    {figure(line.qty_picked)}
                  </TableCell>
                )}
                <TableCell numeric className="w-28 py-1">
                  {!isOpen && figure(line.qty_picked)}
                  {isOpen && line.isSerial && figure(picksOf([line], picks)[0]?.quantity ?? 0)}
                  {isOpen && !line.isSerial && (
                    <NumberField
                      aria-label={`Quantity of ${line.description}`}
                      value={(picks[line.id] as number | undefined) ?? null}
                      onValueChange={(quantity) => field.onChange({ ...picks, [line.id]: quantity })}
                      min={0}
                      max={line.qty_to_pick}
                      decimals={3}
                      trimZeros
                    />
                  )}
                </TableCell>
              </TableRow>
            ))}
          </TableBody>
        </Table>
        {isOpen && isEmpty && <p className="text-muted-foreground">Enter picked quantities first</p>}
      </RecordForm>
      <FormDialog open={isCancelling} onClose={() => setCancelling(false)}>
        <CancelSlip slip={slip} />
      </FormDialog>
    </>
  )
}

interface UnitsProps {
  line: SlipLine
  isOpen: boolean
  picked: Picks[string] | undefined
  onPick: (units: string[]) => void
}

/** The serial numbers that the order holds for the line; of a slip that is done, those that were picked. */
function Units({ line, isOpen, picked, onPick }: UnitsProps) {
  const ticked = Array.isArray(picked) ? (picked as string[]) : []
  if (line.units.length === 0) {
    return <p className="text-muted-foreground">{isOpen ? 'No allocated units' : 'No units picked'}</p>
  }
  if (!isOpen) return <p className="text-muted-foreground">{line.units.map(unitLabel).join(', ')}</p>
  return (
    <div className="flex flex-wrap gap-2 py-1">
      {line.units.map((unit) => {
        const isTicked = ticked.includes(unit.id)
        return (
          <Button
            key={unit.id}
            size="sm"
            variant={isTicked ? 'default' : 'outline'}
            aria-pressed={isTicked}
            onClick={() => onPick(isTicked ? ticked.filter((id) => id !== unit.id) : [...ticked, unit.id])}
          >
            {unitLabel(unit)}
          </Button>
        )
      })}
    </div>
  )
}
