/*
 * Collects serial numbers or batch details for the lines of a delivery that need them. It keeps no
 * state of its own: captures come in, and each edit goes out through onChange as a new map with
 * one line's entry replaced. A line is shown with the serial fields or the batch fields according
 * to its tracking mode.
 */
import { SerialCapture } from '@/inventory/lines/SerialCapture'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Section } from '@/ui/page/Section'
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
  /**
   * Kept by line id, so the same product on two lines has two separate entries.
   */
  captures: Captures
  /**
   * Gets the whole map, not just the entry that changed.
   */
  onChange: (captures: Captures) => void
}

/** Takes down which units or which batch have come. Shows nothing where nobody has to know. */
export function TraceabilityCapture({ lines, captures, onChange }: TraceabilityCaptureProps) {
  // The whole panel goes away if this leaves no lines, so a delivery of untracked goods shows no
  // empty section.
  const tracked = lines.filter(isTracked)
  if (tracked.length === 0) return null
  return (
    <Section
      title="Traceability capture"
      note="Serial and batch details required before posting these lines."
      className="grid gap-4"
    >
      <p className="text-muted-foreground text-xs">
        Products with tracking mode <b>none</b> are unaffected — this panel only appears for lines whose
        product is serial- or batch-tracked.
      </p>
      {tracked.map((line) => {
        // A line nobody has touched has no entry yet. One is made with its first edit.
        const captured = captures[line.id] ?? NOTHING_CAPTURED
        // Lays the change over what the line already has: typing a batch number keeps the expiry
        // date, and the other lines keep their entries.
        const change = (changes: Partial<Captured>) =>
          onChange({ ...captures, [line.id]: { ...captured, ...changes } })
        // Serial is the special case here. A tracked line with any other mode gets the batch
        // fields.
        if (line.tracking_mode !== 'serial') {
          return <BatchCapture key={line.id} line={line} captured={captured} onChange={change} />
        }
        // The target and the number in the note both come from serialsWanted, so they can't
        // disagree.
        return (
          <SerialCapture
            key={line.id}
            label={line.product_name ?? 'Serial-tracked product'}
            serials={captured.serials}
            wanted={serialsWanted(line)}
            note={`Receiving is blocked until exactly ${serialsWanted(line)} unique serial numbers are entered.`}
            onChange={(serials) => change({ serials })}
          />
        )
      })}
    </Section>
  )
}

interface CaptureProps {
  line: ReceivableLine
  captured: Captured
  /**
   * Takes just the fields that changed, as the caller merges them with the rest.
   */
  onChange: (changes: Partial<Captured>) => void
}

/**
 * Serials aren't touched here. Each field sends its own change alone, so neither has to know the
 * other's value.
 */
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
