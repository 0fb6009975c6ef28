/*
 * Draws one line of a remote stocktake and sends its count to the server. Typed text goes into the
 * component's state, which draws it, and into the shared entries map, which outlives the
 * component. Saving stores an attempt beside the text before the request leaves, so a retry of the
 * same text repeats the same id and starting time. Typing or a successful save drops that attempt.
 * If the reply says that the line is counted already, the form asks about the place and sends the
 * same attempt again with the answer.
 */
import { type FormEvent, memo, useState } from 'react'
import { isCountExpression, isMeasuredUnit, parseCountQuantity } from '@/shared/countQuantity'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import { Badge } from '@/ui/figures/Badge'
import { SumKeys } from '@/ui/touch/SumKeys'
import { RemoteCountError, type RemoteLine, remoteCountRequest } from './remoteCount'

/** One count, from the first press on "Save" until it is saved. */
interface Attempt {
  /**
   * Sent as save_id. It stays the same when a failed save is pressed again, so the repeated
   * request can be recognised as the same count.
   */
  id: string
  /**
   * Milliseconds on the phone's clock at the first press. A retry five minutes later sends
   * seconds_ago 300, and a clock that was set back in between sends 0 instead of a negative age.
   */
  at: number
}

/**
 * Changed in place, so writing to it draws nothing by itself. The key is the id of the line.
 */
export type Entries = Map<string, { text: string; attempt?: Attempt }>

interface RemoteCountLineProps {
  line: RemoteLine
  link: { token: string; pin: string }
  entries: Entries
  isCounted: boolean
  /**
   * Has to be the same function from one render to the next, or memo can't spare the other lines.
   */
  onCounted: (id: string) => void
}

/**
 * 'second' means that the server already has a count for this line and needs an answer, not that
 * sending failed. hasMoved is read in that case alone.
 */
type Outcome = { kind: 'saved' | 'failed' | 'second'; text: string; hasMoved?: boolean }

/**
 * Spread into the request body as it is, so these names are the ones the server receives.
 */
type Where = { place?: 'same' | 'another'; moved_elsewhere?: boolean }

const SAME: { label: string; where: Where } = { label: 'Same place', where: { place: 'same' } }
const PLACES: (typeof SAME)[] = [SAME, { label: 'Another place', where: { place: 'another' } }]
/**
 * Takes the place of PLACES when stock has moved since the first count. The last two choices both
 * send place 'another', and moved_elsewhere tells them apart.
 */
const PLACES_AFTER_MOVES: (typeof SAME)[] = [
  SAME,
  { label: 'Another place, sold from mine', where: { place: 'another' } },
  { label: 'Another place, sold from the first', where: { place: 'another', moved_elsewhere: true } },
]

function RemoteCountLineView({ line, link, entries, isCounted, onCounted }: RemoteCountLineProps) {
  const { id, line_no, product_name, sku, unit } = line
  // Picks up what was typed before the line was taken off the screen, for instance by a search.
  const [text, setText] = useState(entries.get(id)?.text ?? '')
  const [isSaving, setSaving] = useState(false)
  const [outcome, setOutcome] = useState<Outcome>()
  // Null for a blank field, which disables Save without showing an error. Otherwise it holds
  // either a value or the reason why the text can't be read.
  const result = text.trim() ? parseCountQuantity(text, unit) : null
  const ofUnit = unit ? ` ${unit}` : ''

  function type(next: string) {
    // Leaves out the attempt on purpose: another text is another count and needs its own id and
    // time.
    entries.set(id, { text: next })
    setText(next)
    setOutcome(undefined)
  }

  async function save(where: Where = {}) {
    // The buttons for the place come through here too, so the check can't be left to the disabled
    // Save button.
    if (!result?.ok || isSaving) return
    // Without a signal it may be saved much later, and the shop sells meanwhile.
    const attempt = entries.get(id)?.attempt ?? { id: crypto.randomUUID(), at: Date.now() }
    // Stored before the request, because an attempt kept only in this call would be lost when it
    // fails.
    entries.set(id, { text, attempt })
    setSaving(true)
    try {
      await remoteCountRequest({
        ...link,
        action: 'save',
        item_id: id,
        counted_qty: result.value,
        expression: isCountExpression(text) ? text.trim() : null,
        save_id: attempt.id,
        seconds_ago: Math.max(0, (Date.now() - attempt.at) / 1000),
        ...where,
      })
      // Without the attempt, a later save of the same text counts as a new one with a new id.
      entries.set(id, { text })
      onCounted(id)
      setOutcome({ kind: 'saved', text: `Saved: ${result.value}${ofUnit}` })
    } catch (error) {
      // Errors of other kinds carry no reply. Both flags are then undefined, and the outcome is
      // 'failed'.
      const { is_counted, has_moved } = error instanceof RemoteCountError ? error.reply : {}
      setOutcome({
        kind: is_counted ? 'second' : 'failed',
        text: (error as Error).message || 'Try again',
        hasMoved: has_moved,
      })
    } finally {
      setSaving(false)
    }
  }

  function submit(event: FormEvent) {
    event.preventDefault()
    // Called without the event, which would otherwise be taken for the where argument and spread
    // into the request.
    void save()
  }

  return (
    <li className="py-3">
      <form noValidate onSubmit={submit} className="grid gap-1.5">
        <div className="flex items-start justify-between gap-3">
          <div className="min-w-0">
            <p className="wrap-anywhere font-medium">{`${line_no}. ${product_name}`}</p>
            <p className="text-muted-foreground text-xs">{[sku, unit].filter(Boolean).join(' · ')}</p>
          </div>
          {isCounted && <Badge variant="success">✓ Counted</Badge>}
        </div>
        <div className="flex gap-2">
          <Input
            aria-label={`Count of ${product_name}`}
            aria-invalid={result?.ok === false || undefined}
            inputMode="decimal"
            autoComplete="off"
            placeholder={isMeasuredUnit(unit) ? 'e.g. 12 or 3x2.5+0.5' : 'e.g. 12 or 3+4'}
            className="h-control-lg"
            value={text}
            onValueChange={type}
          />
          <SumKeys text={text} onValueChange={type} hasTimes={isMeasuredUnit(unit)} size="lg" />
          <Button type="submit" size="lg" className="px-5" disabled={!result?.ok || isSaving}>
            {isSaving ? 'Saving…' : 'Save'}
          </Button>
        </div>
        {outcome?.kind === 'second' ? (
          <div role="alert" className="grid gap-2 rounded-md bg-muted p-3">
            <p>{`${outcome.text} Did you count the same place, or is there more of it in another one?`}</p>
            {outcome.hasMoved && <p>Some of it has been sold or moved since it was counted first.</p>}
            <div className="flex flex-wrap gap-2">
              {(outcome.hasMoved ? PLACES_AFTER_MOVES : PLACES).map(({ label, where }) => (
                <Button key={label} variant="outline" disabled={isSaving} onClick={() => save(where)}>
                  {label}
                </Button>
              ))}
            </div>
          </div>
        ) : outcome ? (
          <p
            role={outcome.kind === 'saved' ? 'status' : 'alert'}
            className={outcome.kind === 'saved' ? 'text-success' : 'text-destructive'}
          >
            {outcome.kind === 'saved' ? outcome.text : `Save failed. ${outcome.text}`}
          </p>
        ) : (
          result && (
            <p className={result.ok ? 'text-muted-foreground' : 'text-destructive'}>
              {result.ok ? `= ${result.value}${ofUnit}` : result.error}
            </p>
          )
        )}
      </form>
    </li>
  )
}

/** Only the line that somebody types in is drawn anew. */
export const RemoteCountLine = memo(RemoteCountLineView)
