import type { BoundField } from '@/ui/fields/Form'
import { SearchSelect } from '@/ui/fields/SearchSelect'

interface OptionalSelectProps extends BoundField<string> {
  /** Undefined until they are read. */
  rows: readonly { id: string; name: string }[] | undefined
  placeholder: string
  /** In place of the placeholder while there is no row. */
  nothing: string
  /** How the choice of none is called. */
  none?: string
  onCreate?: (name: string) => void
  /** "New category…" */
  newLabel?: string
}

/** One row of a list, or none of them. */
export function OptionalSelect({
  rows = [],
  placeholder,
  nothing,
  none = 'None',
  ...field
}: OptionalSelectProps) {
  const options = rows.map(({ id, name }) => ({ value: id, label: name }))
  return (
    <SearchSelect
      {...field}
      // Where nothing is chosen there is nothing to take back.
      options={field.value ? [{ value: '', label: none }, ...options] : options}
      placeholder={rows.length > 0 ? placeholder : nothing}
    />
  )
}
