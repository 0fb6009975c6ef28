import { useEffect, useRef } from 'react'
import {
  type Control,
  type FieldPathByValue,
  type FieldPathValue,
  type FieldValues,
  useController,
} from 'react-hook-form'
import { type AnyLine, type LineColumn, type LineFaults, Lines, lastControl } from './Lines'

export type { LineColumn } from './Lines'

interface FormLinesProps<
  Values extends FieldValues,
  Name extends FieldPathByValue<Values, readonly AnyLine[]>,
  Line extends AnyLine,
> {
  control: Control<Values>
  name: Name
  /** What the next line begins with. */
  empty: Omit<Line, 'id'>
  columns: readonly LineColumn<Line>[]
}

/** A document's lines in its form. The next one is always open and counts once something stands in it. */
export function FormLines<
  Values extends FieldValues,
  Name extends FieldPathByValue<Values, readonly AnyLine[]>,
  Line extends AnyLine & FieldPathValue<Values, Name>[number] = AnyLine &
    FieldPathValue<Values, Name>[number],
>(props: FormLinesProps<Values, Name, Line>) {
  const { control, name, empty, columns } = props
  const { field, fieldState } = useController({ control, name })
  const list = useRef<HTMLDivElement>(null)
  const faults = fieldState.error as
    | (LineFaults[] & { message?: string; root?: { message?: string } })
    | undefined
  const fault = faults?.message ?? faults?.root?.message

  const { ref } = field
  useEffect(() => {
    ref({
      focus: () =>
        (
          list.current?.querySelector<HTMLElement>('[aria-invalid=true]') ?? lastControl(list.current)
        )?.focus(),
    })
  }, [ref])

  return (
    <Lines
      ref={list}
      lines={(field.value ?? []) as Line[]}
      onChange={field.onChange}
      columns={columns}
      empty={empty}
      faults={faults}
    >
      {fault && (
        <p role="alert" className="mt-1.5 text-destructive text-xs">
          {fault}
        </p>
      )}
    </Lines>
  )
}
