import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'
import { fieldClasses } from '@/ui/fields/Input'

/** Grows with its text. */
export function Textarea({
  className,
  onValueChange,
  onChange,
  ...props
}: ComponentProps<'textarea'> & { onValueChange?: (text: string) => void }) {
  return (
    <textarea
      className={cn(fieldClasses, 'field-sizing-content max-h-64 min-h-20 resize-y py-2', className)}
      onChange={(event) => {
        onChange?.(event)
        onValueChange?.(event.target.value)
      }}
      {...props}
    />
  )
}
