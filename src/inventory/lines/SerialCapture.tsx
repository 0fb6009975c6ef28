/*
 * Collects the serial numbers of a line, typed or scanned, up to the number wanted. The list
 * belongs to the parent: adding and removing both hand it a new array, and just the text being
 * typed is kept here. A count below the field shows how far along the line is.
 */
import { X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { State } from '@/ui/figures/State'
import { notify } from '@/ui/layers/toast'

interface SerialCaptureProps {
  label: string
  serials: readonly string[]
  /**
   * With 0 the field is disabled from the start.
   */
  wanted: number
  /** Said until all are there. */
  note?: string
  onChange: (serials: string[]) => void
}

/** A scanner types one serial after the other, each with Enter. */
export function SerialCapture({ label, serials, wanted, note, onChange }: SerialCaptureProps) {
  const [text, setText] = useState('')
  // More serials than wanted also close the field, but the count keeps its 'soon' mark until it
  // matches exactly: 3 of 2 still needs one removed.
  const isDone = serials.length >= wanted

  // Serves Enter and the button alike, so the checks are the same for both.
  function add() {
    const serial = text.trim()
    // Enter on a blank field does nothing, and surrounding spaces are never part of a serial.
    if (!serial) return
    // Cleared before the duplicate check, so that after a refused serial the next scan starts in
    // an empty field instead of being appended.
    setText('')
    // Case is ignored: with "AB12" captured, "ab12" is refused. This also keeps the serials
    // distinct, which the list needs for its keys and for removing one by its value.
    if (serials.some((known) => known.toLowerCase() === serial.toLowerCase())) {
      return notify.error('That serial is already on this line')
    }
    // Stored as typed, in its own case, and after the earlier ones.
    onChange([...serials, serial])
  }

  return (
    <div className="grid gap-2">
      <Field label={label}>
        {(aria) => (
          <div className="flex max-w-xl gap-2">
            <Input
              {...aria}
              autoComplete="off"
              className="font-mono"
              placeholder="Scan or type serial, then Enter"
              disabled={isDone}
              value={text}
              onValueChange={setText}
              onEnter={add}
            />
            <Button variant="outline" disabled={isDone || !text.trim()} onClick={add}>
              Add
            </Button>
          </div>
        )}
      </Field>
      <p role="status">
        <State needs={serials.length === wanted ? undefined : 'soon'}>
          {`${serials.length} of ${wanted} serials captured`}
        </State>
        {note && !isDone && <span className="ml-2 text-muted-foreground text-xs">{note}</span>}
      </p>
      {serials.length > 0 && (
        <ul className="flex flex-wrap gap-2">
          {serials.map((serial) => (
            <li key={serial}>
              <Button
                size="sm"
                variant="outline"
                className="font-mono"
                aria-label={`Remove ${serial}`}
                onClick={() => onChange(serials.filter((other) => other !== serial))}
              >
                {serial}
                <X />
              </Button>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
