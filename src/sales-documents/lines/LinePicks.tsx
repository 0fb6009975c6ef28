/*
 * Shows the serial units on a sales line as tags and opens the dialog that picks units or a batch.
 * It keeps no copy of the picks: they are read from the line, and a change goes up through
 * onChange as a partial line for the owner to merge. The one state held here is whether a dialog
 * is open. Tracking mode, allowSerials and readOnly together decide which dialog can open.
 */
import { useQuery } from '@tanstack/react-query'
import { X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { BatchPickerDialog } from './BatchPickerDialog'
import type { DocumentLine } from './documentLines'
import { unitNamesQuery } from './goods'
import { SerialUnitPickerDialog } from './SerialUnitPickerDialog'

interface LinePicksProps {
  line: DocumentLine
  tenantId: string
  branchId: string | null
  allowSerials: boolean
  readOnly: boolean
  returnedBy?: string
  onChange: (changes: Partial<DocumentLine>) => void
}

/** Which serial units or which batch a line delivers. */
export function LinePicks(props: LinePicksProps) {
  const { line, tenantId, branchId, allowSerials, readOnly, returnedBy, onChange } = props
  const { product_id, tracking_mode, unit_ids = [], batch_id = null } = line
  const [isPicking, setPicking] = useState(false)
  // Stands above the early return because React needs the same hooks on each render. With no units
  // the query is disabled, so a line without picks reads nothing.
  const { data: names } = useQuery(unitNamesQuery(unit_ids))
  const isSerial = tracking_mode === 'serial' && allowSerials
  const isBatch = tracking_mode === 'batch'
  const offersPick = !readOnly && product_id !== null && (isSerial || isBatch)
  // Units already picked stay visible when picking isn't offered, as on a read-only document.
  if (!offersPick && unit_ids.length === 0) return null

  // Both dialogs finish here, so that the dialog closes in the same step that hands the picks to
  // the owner. Serials also set the quantity: three ticked units make it 3, none makes it 1.
  function pick(changes: Partial<DocumentLine>) {
    setPicking(false)
    onChange(changes)
  }
  const label = isBatch
    ? batch_id
      ? 'Change batch'
      : 'Pick batch (FEFO)'
    : unit_ids.length > 0
      ? `${unit_ids.length} unit(s)`
      : 'Pick serials'
  const picker = { tenantId, branchId, productId: product_id ?? '', onClose: () => setPicking(false) }
  return (
    <div className="col-span-full flex flex-wrap items-center gap-2 pb-2">
      {offersPick && (
        <Button size="sm" variant="outline" onClick={() => setPicking(true)}>
          {label}
        </Button>
      )}
      {unit_ids.map((id) => {
        // Until the names have loaded, or if a unit isn't among them, the first eight characters
        // of its id stand in.
        const name = names?.get(id) ?? id.slice(0, 8)
        return (
          <span key={id} className="inline-flex h-8 items-center rounded-md border px-2 tabular-nums">
            #{name}
            {!readOnly && (
              <Button
                variant="ghost"
                size="icon"
                className="-mr-2 size-7"
                aria-label={`Remove ${name}`}
                onClick={() => onChange({ unit_ids: unit_ids.filter((each) => each !== id) })}
              >
                <X />
              </Button>
            )}
          </span>
        )
      })}
      {isPicking && isSerial && (
        <SerialUnitPickerDialog
          {...picker}
          returnedBy={returnedBy}
          selected={unit_ids}
          onDone={(ids) => pick({ unit_ids: ids, quantity: ids.length || 1 })}
        />
      )}
      {isPicking && isBatch && (
        <BatchPickerDialog {...picker} selected={batch_id} onDone={(id) => pick({ batch_id: id })} />
      )}
    </div>
  )
}
