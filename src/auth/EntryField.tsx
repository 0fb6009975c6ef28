import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'
import { Field, type FieldProps } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'

interface EntryFieldProps
  extends Pick<FieldProps, 'label' | 'hint' | 'error'>,
    ComponentProps<typeof Input> {}

/** Keeps a line free for its error, so that the button below never moves under the finger. */
export function EntryField({ label, hint, error, className, ...input }: EntryFieldProps) {
  return (
    <Field label={label} hint={hint} error={error} className="min-h-25">
      {(aria) => <Input {...aria} className={cn('h-control-lg', className)} {...input} />}
    </Field>
  )
}
