import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'

/** The look that all fields share; controls that aren't an `input` use it too. */
export const fieldClasses = cn(
  'w-full min-w-0 scroll-my-20 text-ellipsis rounded-md border border-input bg-card px-3 text-card-foreground text-control',
  // Phones zoom into a field whose text is smaller, and never out again. Lying on their side they are wide.
  'max-sm:text-base pointer-coarse:text-base',
  'placeholder:text-muted-foreground hover:border-mark',
  'outline-2 outline-transparent -outline-offset-1 focus-visible:border-transparent focus-visible:outline-ring',
  'aria-invalid:border-destructive aria-invalid:focus-visible:outline-destructive',
  'disabled:cursor-not-allowed disabled:bg-muted disabled:opacity-60 [&:read-only:not(button)]:bg-muted',
)

interface InputProps extends ComponentProps<'input'> {
  onValueChange?: (text: string) => void
  /**
   * For a field without a form. A dialog that it opens takes the focus while the key is still down, and the same Enter
   * would press the dialog's first button.
   */
  onEnter?: (text: string) => void
}

export function Input({
  className,
  type = 'text',
  onValueChange,
  onChange,
  onEnter,
  onKeyDown,
  ...props
}: InputProps) {
  return (
    <input
      type={type}
      className={cn(fieldClasses, 'h-control', className)}
      onChange={(event) => {
        onChange?.(event)
        onValueChange?.(event.target.value)
      }}
      onKeyDown={(event) => {
        onKeyDown?.(event)
        if (!onEnter || event.key !== 'Enter') return
        event.preventDefault()
        if (!event.repeat) onEnter(event.currentTarget.value)
      }}
      {...props}
    />
  )
}
