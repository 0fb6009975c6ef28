/*
 * Connects react-hook-form to `Field`, so that a form passes only its control and a path.
 * `useController` supplies the value, the handlers and the error; the error goes to `Field`, and
 * the rest joins the aria attributes that `Field` hands back. `FormField` leaves drawing the
 * control to its `children` function, while the toggles draw their own.
 */
import type { ComponentProps, ReactNode, RefCallback } from 'react'
import {
  type Control,
  type FieldPath,
  type FieldPathByValue,
  type FieldPathValue,
  type FieldValues,
  get,
  useController,
} from 'react-hook-form'
import { cn } from '@/ui/cn'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field, type FieldAria, type FieldProps } from '@/ui/fields/Field'
import { Switch } from '@/ui/fields/Switch'

/** One column of fields. The schema checks them, so the browser's own bubbles stay away. */
export function Form({ className, ...props }: ComponentProps<'form'>) {
  return (
    <form noValidate className={cn('grid w-full max-w-[40rem] grid-cols-1 gap-4', className)} {...props} />
  )
}

export interface BoundField<V> extends FieldAria {
  name: string
  ref: RefCallback<HTMLElement>
  value: V
  onValueChange: (value: V) => void
  onBlur: () => void
  disabled?: boolean
}

/**
 * The wrappers spread these after the error from the form's state, so a caller who could pass
 * `error` here would override it.
 */
type Captions = Omit<FieldProps, 'children' | 'error' | 'inline'>

interface FormFieldProps<T extends FieldValues, N extends FieldPath<T>> extends Captions {
  control: Control<T>
  name: N
  /** How a changed value says what it was: `was={money}` gives "Was R104.99". */
  was?: (value: NonNullable<FieldPathValue<T, N>>) => ReactNode
  /** Spread what it is given on the control: `{(field) => <NumberField {...field} />}`. */
  children: (field: BoundField<FieldPathValue<T, N>>) => ReactNode
}

export function FormField<T extends FieldValues, N extends FieldPath<T>>({
  control,
  name,
  was,
  children,
  ...captions
}: FormFieldProps<T, N>) {
  const { field, fieldState, formState } = useController({ control, name })
  const { onChange, ...bound } = field
  // With a default of 5 and 7 typed, this is 5 and "Was" replaces the hint; typed back to 5, the
  // hint returns. A default of 0 still counts, since only null and undefined are ruled out below.
  // `get` follows nested paths such as `lines.0.price`.
  const before: NonNullable<FieldPathValue<T, N>> | null | undefined = fieldState.isDirty
    ? get(formState.defaultValues, name)
    : null
  return (
    <Field
      error={fieldState.error?.message}
      {...captions}
      hint={was && before != null ? <>Was {was(before)}</> : captions.hint}
    >
      {(aria) => children({ ...aria, ...bound, onValueChange: onChange })}
    </Field>
  )
}

interface ToggleProps<T extends FieldValues> extends Captions {
  control: Control<T>
  name: FieldPathByValue<T, boolean>
}

/**
 * Call it at module level only: each call makes a new component type, and one made during a render
 * would remount the toggle every time.
 */
function toggleField(Toggle: typeof Checkbox | typeof Switch) {
  return function FormToggle<T extends FieldValues>({ control, name, ...captions }: ToggleProps<T>) {
    const { field, fieldState } = useController({ control, name })
    const { value, onChange, ...bound } = field
    return (
      <Field inline error={fieldState.error?.message} {...captions}>
        {(aria) => <Toggle {...aria} {...bound} checked={value} onCheckedChange={onChange} />}
      </Field>
    )
  }
}

export const FormCheckbox = toggleField(Checkbox)
export const FormSwitch = toggleField(Switch)
