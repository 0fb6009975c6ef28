import { useRef, useState } from 'react'

/** The texts below the fields of a form without a schema. They go as soon as the form is changed. */
export function useFieldErrors<Name extends string>() {
  const form = useRef<HTMLFormElement>(null)
  const [errors, setErrors] = useState<Partial<Record<Name, string>>>({})

  const fieldOf = (name: Name) => form.current?.elements.namedItem(name) as HTMLInputElement

  return {
    form,
    errors,
    fieldOf,
    clear: () => setErrors((before) => (Object.keys(before).length ? {} : before)),
    /** Says what to do below a field and brings the person there. */
    point(name: Name, text: string) {
      setErrors({ [name]: text } as Partial<Record<Name, string>>)
      fieldOf(name).focus()
      fieldOf(name).select()
    },
  }
}
