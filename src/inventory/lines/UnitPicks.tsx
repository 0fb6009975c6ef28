/*
 * Shows the serial numbers picked for some goods beside how many are wanted, and offers a lookup
 * until that many are picked. UnitPicks keeps no picks itself: it gets them from its caller and
 * reports additions and removals back. LineUnits wraps it for a line of a draft: it reads the
 * units named on the whole document, shows those of its own line and writes each pick or removal
 * to the backend at once.
 */
import { useQuery } from '@tanstack/react-query'
import { X } from 'lucide-react'
import { Button } from '@/ui/Button'
import { LookupField } from '@/ui/fields/LookupField'
import { State } from '@/ui/figures/State'
import { useSave } from '@/ui/record/useSave'
import {
  type DocumentLine,
  documentUnitsQuery,
  nameUnit,
  searchUnits,
  type Unit,
  type UnitPlace,
  unnameUnit,
} from './stockUnits'

interface UnitPicksProps {
  units: readonly Unit[]
  from: UnitPlace
  wanted: number
  onAdd: (unit: Unit) => void
  onRemove: (unit: Unit) => void
}

/** Which of the goods with serial numbers go. */
export function UnitPicks({ units, from, wanted, onAdd, onRemove }: UnitPicksProps) {
  return (
    <div className="grid gap-2">
      <div className="flex flex-wrap items-center gap-2">
        <State needs={units.length === wanted ? undefined : 'soon'}>
          {`${units.length} of ${wanted} serial numbers`}
        </State>
        {units.map((unit) => (
          <span key={unit.id} className="inline-flex items-center rounded-md border pl-2 tabular-nums">
            {unit.label}
            <Button
              variant="ghost"
              size="icon"
              className="size-7"
              aria-label={`Remove ${unit.label}`}
              onClick={() => onRemove(unit)}
            >
              <X />
            </Button>
          </span>
        ))}
      </div>
      {units.length < wanted && (
        <LookupField
          aria-label="Serial number"
          placeholder="Scan or type a serial number"
          className="max-w-80"
          shown=""
          queryKey={['stock_units', from, units.map(({ id }) => id)]}
          search={async (text) => {
            const found = await searchUnits(from, text)
            // A unit that is picked already is left out of what was found, so it can't be added to
            // the same list twice.
            return found
              .filter(({ id }) => !units.some((unit) => unit.id === id))
              .map(({ id, label }) => ({ value: id, label }))
          }}
          onChoose={(option) => option && onAdd({ id: option.value, label: option.label })}
        />
      )}
    </div>
  )
}

interface LineUnitsProps {
  line: DocumentLine
  from: UnitPlace
  wanted: number
}

/** The same for the line of a draft, which keeps each number as soon as it is chosen. */
export function LineUnits({ line, from, wanted }: LineUnitsProps) {
  const { data: named = [] } = useQuery(documentUnitsQuery(line.type, line.documentId))
  // The first part of the key in documentUnitsQuery, so after either save the picks are read again
  // and the count follows.
  const refresh = ['document_line_units']
  const { mutate: add } = useSave((unit: Unit) => nameUnit(line, unit.id), { refresh })
  const { mutate: remove } = useSave((unit: Unit) => unnameUnit(unit.id), { refresh })
  // The query returns the units of all lines of the document. Each entry has two ids: id is the
  // row that names the unit, unitId the unit itself. Removing needs the first, which is why
  // onRemove looks the row up again.
  const picked = named.filter(({ doc_line_id }) => doc_line_id === line.lineId)
  return (
    <UnitPicks
      units={picked.map(({ unitId, label }) => ({ id: unitId, label }))}
      from={from}
      wanted={wanted}
      onAdd={add}
      onRemove={({ id, label }) => remove({ id: picked.find(({ unitId }) => unitId === id)!.id, label })}
    />
  )
}
