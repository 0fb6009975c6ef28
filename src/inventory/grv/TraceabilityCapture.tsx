import { X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/DateField'
import { Field } from '@/ui/Field'
import { Input } from '@/ui/Input'
import { Section } from '@/ui/Section'
import { State } from '@/ui/State'
import { notify } from '@/ui/toast'
import {
  type Captured,
  type Captures,
  isTracked,
  NOTHING_CAPTURED,
  type ReceivableLine,
  serialsWanted,
} from './capture'

interface TraceabilityCaptureProps {
  lines: readonly ReceivableLine[]
  captures: Captures
  onChange: (captures: Captures) => void
}

/** Takes down which units or which batch have come. Shows nothing where nobody has to know. */
export function TraceabilityCapture({ lines, captures, onChange }: TraceabilityCaptureProps) {
  const tracked = lines.filter(isTracked)
  if (tracked.length === 0) return null
  return (
    <Section
      title="Traceability capture"
      note="Serial and batch details required before posting these lines."
      className="grid gap-4"
    >
      {tracked.map((line) => {
        const captured = captures[line.id] ?? NOTHING_CAPTURED
        const change = (changes: Partial<Captured>) =>
          onChange({ ...captures, [line.id]: { ...captured, ...changes } })
        const Capture = line.tracking_mode === 'serial' ? SerialCapture : BatchCapture
        return <Capture key={line.id} line={line} captured={captured} onChange={change} />
      })}
    </Section>
  )
}

interface CaptureProps {
  line: ReceivableLine
  captured: Captured
  onChange: (changes: Partial<Captured>) => void
}

/** A scanner types one serial after the other, each with Enter. */
function SerialCapture({ line, captured: { serials }, onChange }: CaptureProps) {
  const [text, setText] = useState('')
  const wanted = serialsWanted(line)
  const isDone = serials.length === wanted

  function add() {
    const serial = text.trim()
    if (!serial) return
    setText('')
    if (serials.some((known) => known.toLowerCase() === serial.toLowerCase())) {
      return notify.error('That serial is already on this line')
    }
    onChange({ serials: [...serials, serial] })
  }

  return (
    <div className="grid gap-2">
      <Field label={line.product_name ?? 'Serial-tracked product'}>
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
        <State needs={isDone ? undefined : 'soon'}>{`${serials.length} of ${wanted} captured`}</State>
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
                onClick={() => onChange({ serials: serials.filter((other) => other !== serial) })}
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

function BatchCapture({ line, captured: { batchNumber, expiry }, onChange }: CaptureProps) {
  return (
    <fieldset className="flex flex-wrap gap-3">
      <legend className="mb-1 font-medium">{line.product_name ?? 'Batch-tracked product'}</legend>
      <Field label="Batch number" className="w-56">
        {(aria) => (
          <Input
            {...aria}
            autoComplete="off"
            placeholder="Batch number"
            value={batchNumber}
            onValueChange={(value) => onChange({ batchNumber: value })}
          />
        )}
      </Field>
      <Field label="Expiry date" className="w-48">
        {(aria) => (
          <DateField {...aria} value={expiry} onValueChange={(value) => onChange({ expiry: value })} />
        )}
      </Field>
    </fieldset>
  )
}
