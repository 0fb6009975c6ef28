/*
 * Edits the stock locations that an import will create: name, code, kind and two default flags,
 * with buttons to add and remove rows. It keeps no state of its own: the parent holds the rows,
 * and an edit hands it a complete new list through `onChange`. Text edits and removals find their
 * row by id, the defaults by its position in the list.
 */
import { Plus, Trash2 } from 'lucide-react'
import { newId } from '@/shared/ids'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Section } from '@/ui/page/Section'
import {
  DEFAULT_IMPORT_LOCATIONS,
  type ImportLocation,
  LOCATION_KINDS,
  NEW_LOCATION,
  withDefault,
} from './recipeImport'

/**
 * The id is the React key and finds the row again; name and code can't, for they change while
 * somebody types and may be the same in two rows.
 */
export type LocationRow = ImportLocation & { id: string }

/**
 * A function, so that each call gives fresh ids and copies instead of sharing rows with an earlier
 * form.
 */
export const defaultLocations = (): LocationRow[] =>
  DEFAULT_IMPORT_LOCATIONS.map((location) => ({ ...location, id: newId() }))

/** Where the rows stand under each other like a table's, the first has the headings. */
const HEADED_ONCE = 'lg:group-not-first:[&_label]:sr-only'

/**
 * An entry `key: 'Text'` becomes an option with the value "key" and the label "Text", made once
 * because all rows offer the same choices.
 */
const KINDS = Object.entries(LOCATION_KINDS).map(([value, label]) => ({ value, label }))

interface StockLocationsProps {
  locations: readonly LocationRow[]
  onChange: (locations: LocationRow[]) => void
}

export function StockLocations({ locations, onChange }: StockLocationsProps) {
  // Replaces one row by a copy in which `changes` win, and keeps the other rows as they are. It
  // starts from the list of this render, so the parent has to pass the new list back before the
  // next edit can build on it.
  const change = (id: string, changes: Partial<ImportLocation>) =>
    onChange(locations.map((location) => (location.id === id ? { ...location, ...changes } : location)))
  return (
    <Section
      title="Stock Locations"
      note="These locations are created per branch and every imported ingredient is seeded into each of them with qty 0. Pick one as the default Sales location (POS deducts from here) and one as the default GRV location (receiving lands here)."
    >
      <ul className="grid gap-3">
        {locations.map((location, index) => (
          <li
            key={location.id}
            className="group grid grid-cols-[minmax(0,1fr)_minmax(0,1fr)_auto] items-end gap-2 max-lg:border-hairline max-lg:border-b max-lg:pb-3 lg:grid-cols-[minmax(0,1fr)_8rem_10rem_auto_auto_auto] lg:gap-4"
          >
            <Field label="Name" className={`max-lg:col-span-3 ${HEADED_ONCE}`}>
              {(aria) => (
                <Input
                  {...aria}
                  value={location.name}
                  onValueChange={(name) => change(location.id, { name })}
                />
              )}
            </Field>
            <Field label="Code" className={HEADED_ONCE}>
              {(aria) => (
                <Input
                  {...aria}
                  value={location.code}
                  onValueChange={(code) => change(location.id, { code })}
                />
              )}
            </Field>
            <Field label="Kind" className={`max-lg:col-span-2 ${HEADED_ONCE}`}>
              {(aria) => (
                <Select
                  {...aria}
                  options={KINDS}
                  value={location.kind}
                  onValueChange={(kind) => change(location.id, { kind })}
                />
              )}
            </Field>
            {DEFAULTS.map(({ kind, label }) => (
              <Field key={kind} label={label} inline className="h-control content-center gap-y-0">
                {(aria) => (
                  <Checkbox
                    {...aria}
                    checked={location[kind]}
                    onCheckedChange={(checked) =>
                      onChange(withDefault(locations, index, kind, checked === true))
                    }
                  />
                )}
              </Field>
            ))}
            <Button
              variant="ghost"
              size="icon"
              aria-label={`Remove ${location.name || 'location'}`}
              onClick={() => onChange(locations.filter(({ id }) => id !== location.id))}
            >
              <Trash2 />
            </Button>
          </li>
        ))}
      </ul>
      <Button
        variant="outline"
        className="mt-3"
        onClick={() => onChange([...locations, { ...NEW_LOCATION, id: newId() }])}
      >
        <Plus /> Add location
      </Button>
    </Section>
  )
}

/**
 * `kind` names the row's own flag, read as `location[kind]` and handed to `withDefault`; `as
 * const` keeps the names as literal types, which that lookup needs.
 */
const DEFAULTS = [
  { kind: 'is_default_sales', label: 'Default Sales' },
  { kind: 'is_default_grv', label: 'Default GRV' },
] as const
