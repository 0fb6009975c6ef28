/*
 * Lists the units of one product, narrowed down by the text in the search field, and turns a tap
 * or a scanned code into a toggle. It holds no state: need, units and text come from the caller,
 * and changes go back through the callbacks. The list also makes room for a loading note, an empty
 * note and a failed read with a retry.
 */
import { Hash } from 'lucide-react'
import { Input } from '@/ui/fields/Input'
import { ErrorState } from '@/ui/page/ErrorState'
import { ChoiceTile } from './ChoiceTile'
import { labelOf, matching, type SerialNeed, type StockUnit } from './serials'

interface SerialUnitsProps {
  /**
   * Undefined where nothing has to be picked; a single sentence then stands in place of field and
   * list.
   */
  need: SerialNeed | undefined
  /** Undefined while they are read. */
  units: StockUnit[] | undefined
  isFailed: boolean
  onRetry: () => unknown
  search: React.RefObject<HTMLInputElement | null>
  text: string
  onTextChange: (text: string) => void
  onToggle: (unit: StockUnit) => void
}

export function SerialUnits({ need, units, isFailed, onRetry, search, ...props }: SerialUnitsProps) {
  const { text, onTextChange, onToggle } = props
  if (!need) return <p className="text-muted-foreground">Nothing to pick.</p>
  // Empty while the units are still being read, so an Enter that comes too early toggles nothing
  // and leaves its code in the field.
  const listed = matching(units ?? [], text)

  /** A scanner ends its code with Enter. */
  function takeScan(event: React.KeyboardEvent) {
    if (event.key !== 'Enter') return
    event.preventDefault()
    // Only a single match is taken. With none or several the text stays, to be corrected or typed
    // further.
    if (listed.length !== 1) return
    // This toggles, so scanning a unit that is already picked takes it back.
    onToggle(listed[0]!)
    // Emptied even if the pick was refused, or the next scanned code would be added to the end of
    // this one.
    onTextChange('')
  }

  return (
    <section aria-label={need.name} className="flex min-w-0 flex-1 flex-col gap-3">
      <div>
        <h3 className="font-semibold text-lg leading-6">{need.name}</h3>
        <p className="text-muted-foreground">
          Pick {need.quantity} · {Math.max(need.quantity - need.picked.length, 0)} remaining
        </p>
      </div>
      <Input
        ref={search}
        aria-label="Serial or unit number"
        placeholder="Scan or type serial / unit number…"
        autoComplete="off"
        value={text}
        onValueChange={onTextChange}
        onKeyDown={takeScan}
      />
      <div className="grid min-h-0 flex-1 auto-rows-max content-start gap-2 overflow-y-auto overscroll-contain p-0.5 sm:grid-cols-2">
        {listed.map((unit) => {
          // Compared by id, because a pick holds only id and label, and the unit objects may be
          // new after another read.
          const isPicked = need.picked.some(({ id }) => id === unit.id)
          return (
            <ChoiceTile
              key={unit.id}
              isChosen={isPicked}
              icon={Hash}
              aside={
                unit.condition && <span className="text-muted-foreground text-sm">{unit.condition}</span>
              }
              onClick={() => onToggle(unit)}
            >
              {labelOf(unit)}
            </ChoiceTile>
          )
        })}
        {!units && !isFailed && <p className="text-muted-foreground">Loading…</p>}
        {units && listed.length === 0 && (
          <p className="text-muted-foreground sm:col-span-2">
            No in-stock units for this product at this branch.
          </p>
        )}
        {isFailed && (
          <div className="sm:col-span-2">
            <ErrorState
              title="The units in stock could not be read"
              safe="The order stays as it is."
              advice="Check the connection, then try again."
              onRetry={onRetry}
            />
          </div>
        )}
      </div>
    </section>
  )
}
