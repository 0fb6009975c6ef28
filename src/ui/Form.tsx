import type { ComponentProps, ReactNode, RefCallback } from 'react'
import {
  type Control,
  type FieldPath,
  type FieldPathByValue,
  type FieldPathValue,
  type FieldValues,
  useController,
} from 'react-hook-form'
import { Checkbox } from '@/ui/Checkbox'
import { cn } from '@/ui/cn'
import { Field, type FieldAria, type FieldProps } from '@/ui/Field'
import { Switch } from '@/ui/Switch'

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

type Captions = Omit<FieldProps, 'children' | 'error' | 'inline'>

interface FormFieldProps<T extends FieldValues, N extends FieldPath<T>> extends Captions {
  control: Control<T>
  name: N
  /** Spread what it is given on the control: `{(field) => <NumberField {...field} />}`. */
  children: (field: BoundField<FieldPathValue<T, N>>) => ReactNode
}

export function FormField<T extends FieldValues, N extends FieldPath<T>>({
  control,
  name,
  children,
  ...captions
}: FormFieldProps<T, N>) {
  const { field, fieldState } = useController({ control, name })
  const { onChange, ...bound } = field
  return (
    <Field error={fieldState.error?.message} {...captions}>
      {(aria) => children({ ...aria, ...bound, onValueChange: onChange })}
    </Field>
  )
}

interface ToggleProps<T extends FieldValues> extends Captions {
  control: Control<T>
  name: FieldPathByValue<T, boolean>
}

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
