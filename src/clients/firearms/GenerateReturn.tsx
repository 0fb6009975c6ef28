/*
 * Lets a person choose a weekly return and has generateCfrReturn record it. The choice belongs to
 * the parent: every field sends its part through change, which passes the whole choice up by
 * onChange, and the new value comes back as wanted. The dialog itself holds just the id of the row
 * to be made, which goes out with the choice on Generate. Open matters are shown for the chosen
 * end date but don't hold back the button. After a save the queries for returns and register
 * entries are refreshed and the parent is told to close.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { newId } from '@/shared/ids'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import { Switch } from '@/ui/fields/Switch'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { useSave } from '@/ui/record/useSave'
import { generateCfrReturn, RETURN_TYPES, type ReturnWanted } from './cfrReturns'
import { OpenMattersNotice } from './OpenMattersNotice'
import { openMattersQuery, SHOWS_ENTRIES, type Store } from './registers'

interface GenerateReturnProps {
  store: Store
  /** Stays as it was chosen while the page is open: the other form of the week comes next. */
  wanted: ReturnWanted
  onChange: (wanted: ReturnWanted) => void
  onClose: () => void
}

export function GenerateReturn({ store, wanted, onChange, onClose }: GenerateReturnProps) {
  // newId is passed uncalled, so it runs on mount and the id then survives re-rendering. Pressing
  // Generate again after a lost answer sends the same id with the same choice.
  const [id, setId] = useState(newId)
  // Undefined until the query has answered. The notice accepts that and shows nothing, so the form
  // can be used in the meantime.
  const { data: matters } = useQuery(openMattersQuery(store.branchId))
  // A field names just what it changes: { type: 'saps_350b' } keeps the dates and the nil switch
  // as they were.
  const change = (change: Partial<ReturnWanted>) => {
    onChange({ ...wanted, ...change })
    // Another return than the one whose answer was lost.
    setId(newId())
  }
  const generating = useSave(() => generateCfrReturn(store, id, wanted), {
    // The message goes by is_nil of the answer and not by the switch, so it tells what was
    // recorded.
    success: ({ is_nil }) =>
      is_nil ? 'Nil return recorded — Reg 39 still requires submission' : 'Return generated',
    refresh: ['fc_cfr_returns', ...SHOWS_ENTRIES],
    onSaved: onClose,
  })
  // Open is fixed, so the dialog goes away when the parent stops rendering it. Of the open
  // changes, only a closing one is passed on.
  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Generate weekly return</DialogTitle>
          <DialogDescription>
            Under Reg 39 every week must be returned — even if there was zero movement (nil return).
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="grid gap-4">
          <Field label="Type">
            {(field) => (
              <Select
                {...field}
                value={wanted.type}
                onValueChange={(type) => change({ type })}
                options={RETURN_TYPES}
              />
            )}
          </Field>
          <div className="grid gap-4 sm:grid-cols-2">
            <Field label="Period start">
              {(field) => (
                <DateField {...field} value={wanted.start} onValueChange={(start) => change({ start })} />
              )}
            </Field>
            <Field label="Period end">
              {(field) => (
                <DateField
                  {...field}
                  value={wanted.end}
                  max={sastDateString()}
                  onValueChange={(end) => change({ end })}
                />
              )}
            </Field>
          </div>
          <Field label="Force nil return" inline>
            {(field) => (
              <Switch {...field} checked={wanted.isNil} onCheckedChange={(isNil) => change({ isNil })} />
            )}
          </Field>
          <OpenMattersNotice matters={matters} until={wanted.end} />
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            Cancel
          </Button>
          <Button
            disabled={generating.isPending || !wanted.start || !wanted.end}
            onClick={() => generating.mutate()}
          >
            Generate
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
