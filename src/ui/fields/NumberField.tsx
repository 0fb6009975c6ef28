import { type ClipboardEvent, type ComponentProps, type InputEvent, type ReactNode, useState } from 'react'
import { cn } from '@/ui/cn'
import { fieldClasses } from '@/ui/fields/Input'
import { isTypedNumber, readNumber, typedNumber } from '@/ui/fields/numberText'

export interface NumberFieldProps
  extends Omit<
    ComponentProps<'input'>,
    'value' | 'defaultValue' | 'onChange' | 'min' | 'max' | 'type' | 'prefix'
  > {
  value: number | null
  /** Called with every key, not on leaving the field: a till's buttons act before a field is left. */
  onValueChange: (value: number | null) => void
  /** A number out of bounds is marked, never changed: who typed it must see it. */
  min?: number
  max?: number
  decimals?: number
  /** For quantities: 1.5 and not 1.500. */
  trimZeros?: boolean
  prefix?: ReactNode
  suffix?: ReactNode
}

function boundsMessage(value: number | null, min?: number, max?: number): string {
  if (value === null) return ''
  if (min !== undefined && value < min) return `Enter ${min} or more`
  if (max !== undefined && value > max) return `Enter ${max} or less`
  return ''
}

export function NumberField({
  value,
  onValueChange,
  min,
  max,
  decimals = 2,
  trimZeros = false,
  prefix,
  suffix,
  className,
  onBlur,
  onFocus,
  onMouseDown,
  ...props
}: NumberFieldProps) {
  const [draft, setDraft] = useState<string | null>(null)
  const settled = value === null ? '' : trimZeros ? String(value) : value.toFixed(decimals)
  const text = draft !== null && typedNumber(draft) === value ? draft : settled
  const message = boundsMessage(value, min, max)

  const fits = (next: string) => isTypedNumber(next, decimals, min === undefined || min < 0)

  /** A wrong key is stopped before it lands: taken back afterwards, it would cost the selection. */
  function refuseWrongKey(event: InputEvent<HTMLInputElement>) {
    const { value: before, selectionStart, selectionEnd } = event.currentTarget
    const after = before.slice(0, selectionStart ?? 0) + event.data + before.slice(selectionEnd ?? 0)
    if (!fits(after)) event.preventDefault()
  }

  function type(next: string) {
    if (!fits(next)) return
    setDraft(next)
    onValueChange(typedNumber(next))
  }

  function paste(event: ClipboardEvent<HTMLInputElement>) {
    event.preventDefault()
    const pasted = readNumber(event.clipboardData.getData('text'), decimals)
    if (pasted === null || props.readOnly) return
    setDraft(null)
    onValueChange(pasted)
  }

  const input = (
    <input
      type="text"
      inputMode={decimals > 0 ? 'decimal' : 'numeric'}
      autoComplete="off"
      title={message || undefined}
      {...props}
      aria-invalid={props['aria-invalid'] || Boolean(message) || undefined}
      className={cn(
        fieldClasses,
        'h-control text-right tabular-nums',
        prefix && 'pl-9',
        suffix && 'pr-9',
        className,
      )}
      value={text}
      onBeforeInput={refuseWrongKey}
      onChange={(event) => type(event.target.value)}
      onPaste={paste}
      onFocus={(event) => {
        event.target.select()
        onFocus?.(event)
      }}
      onMouseDown={(event) => {
        onMouseDown?.(event)
        // The browser would set the caret after the focus, and undo the selection.
        if (document.activeElement === event.currentTarget) return
        event.preventDefault()
        event.currentTarget.focus()
      }}
      onBlur={(event) => {
        setDraft(null)
        onBlur?.(event)
      }}
    />
  )
  if (!prefix && !suffix) return input
  return (
    <div className="relative grid">
      {input}
      <span className="pointer-events-none absolute inset-y-0 left-3 flex items-center text-control text-muted-foreground">
        {prefix}
      </span>
      <span className="pointer-events-none absolute inset-y-0 right-3 flex items-center text-control text-muted-foreground">
        {suffix}
      </span>
    </div>
  )
}
