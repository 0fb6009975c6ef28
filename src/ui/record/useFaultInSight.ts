import { useEffect, useEffectEvent } from 'react'
import { flushSync } from 'react-dom'
import { type Control, type FieldValues, useFormState } from 'react-hook-form'

/**
 * For a form of which only a part is in sight: when saving has met a fault elsewhere, that part is shown, and its field
 * gets the focus. `reveal` is given the names of all fields at fault.
 */
export function useFaultInSight<Fields extends FieldValues>(
  control: Control<Fields>,
  reveal: (names: ReadonlySet<string>) => void,
): void {
  const { errors, submitCount } = useFormState({ control })
  const names = Object.keys(errors)
  // What the schema finds is shown at each try to save; while somebody mends it, nothing may turn the page.
  const refused = names.filter((name) => errors[name]?.type === 'refused').join()
  const show = useEffectEvent(() => {
    if (names.length === 0) return
    // The fields of a part that was closed have to be drawn before one of them can take the focus.
    queueMicrotask(() => {
      flushSync(() => reveal(new Set(names)))
      const fields = [...document.querySelectorAll<HTMLElement>('form [aria-invalid=true]')]
      fields.find((field) => field.offsetParent !== null)?.focus()
    })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: both say when saving has failed
  useEffect(show, [submitCount, refused])
}
