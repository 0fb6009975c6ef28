/*
 * Lays out a caption, a control, a hint and an error, and ties them together for screen readers.
 * One generated id runs through it all: the `children` function gets it with the matching aria
 * attributes and draws the control, while the label and the notes derive theirs from the same id.
 */
import { type ReactNode, useId } from 'react'
import { MISSING, missingText } from '@/shared/missing'
import { cn } from '@/ui/cn'
import { Label } from '@/ui/fields/Label'

/** What ties a control to its label, hint and error; spread it on the control. */
export interface FieldAria {
  id: string
  'aria-describedby': string | undefined
  'aria-invalid': true | undefined
  'aria-required': true | undefined
}

export interface FieldProps {
  label: ReactNode
  hint?: ReactNode
  /**
   * An empty string counts as no error: nothing is drawn and the control isn't marked invalid.
   */
  error?: string
  required?: boolean
  /** The control stands before its label on one line, as checkboxes and switches do. */
  inline?: boolean
  className?: string
  children: (aria: FieldAria) => ReactNode
}

export function Field({ label, hint, error, required, inline, className, children }: FieldProps) {
  const id = useId()
  // Lists only the notes that are drawn. With the id `f1`, a hint and an error it gives "f1-hint
  // f1-error"; with neither it is empty and the attribute is left out.
  const described = [hint && `${id}-hint`, error && `${id}-error`].filter(Boolean).join(' ')
  const control = children({
    id,
    'aria-describedby': described || undefined,
    'aria-invalid': error ? true : undefined,
    'aria-required': required || undefined,
  })
  const caption = (
    <Label
      htmlFor={id}
      className={
        inline ? 'font-normal till:min-h-control-sm' : 'text-muted-foreground text-xs till:text-control'
      }
    >
      <span>
        {label}
        {required && (
          <span aria-hidden className="text-destructive">
            {' '}
            *
          </span>
        )}
      </span>
    </Label>
  )
  const notes = (
    <>
      {hint && (
        <p id={`${id}-hint`} className="text-muted-foreground text-xs">
          {hint}
        </p>
      )}
      {error && (
        <p id={`${id}-error`} role="alert" className="text-destructive text-xs">
          {error === MISSING ? missingText(label) : error}
        </p>
      )}
    </>
  )
  // The notes start in the second column, so they line up under the caption and not under the
  // control.
  if (inline) {
    return (
      <div className={cn('grid grid-cols-[auto_1fr] items-center gap-x-2.5 gap-y-0.5', className)}>
        {control}
        {caption}
        <div className="col-start-2 grid gap-0.5">{notes}</div>
      </div>
    )
  }
  return (
    <div className={cn('grid min-w-0 grid-cols-1 content-start gap-1.5', className)}>
      {caption}
      {control}
      {notes}
    </div>
  )
}
