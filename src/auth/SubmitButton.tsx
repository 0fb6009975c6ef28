/*
 * Draws a full-width button that is disabled while busy, with a spinner placed outside the text
 * flow.
 */
import { LoaderCircle } from 'lucide-react'
import { Button, type ButtonProps } from '@/ui/Button'
import { cn } from '@/ui/cn'

/** The text keeps its place while the spinner comes and goes. */
export function SubmitButton({
  busy,
  disabled,
  className,
  children,
  ...props
}: ButtonProps & { busy: boolean }) {
  // The remaining props are spread last, so type="button" replaces "submit" where a dialog passes
  // its own onClick.
  return (
    <Button
      type="submit"
      size="lg"
      disabled={busy || disabled}
      aria-busy={busy}
      className={cn('w-full', className)}
      {...props}
    >
      <span className="relative">
        {busy && (
          <LoaderCircle className="-left-6 absolute top-0.5 animate-spin motion-reduce:animate-none" />
        )}
        {children}
      </span>
    </Button>
  )
}
