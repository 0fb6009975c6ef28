import { useState } from 'react'
import { NumberField, type NumberFieldProps } from '@/ui/fields/NumberField'

interface SavedFigureProps extends Pick<NumberFieldProps, 'placeholder' | 'disabled' | 'className' | 'max'> {
  label: string
  value: number | null
  /** False where it failed, which has been said by then: what was typed stays, and Enter tries it again. */
  onSave: (value: number | null) => Promise<boolean>
}

/** A quantity that is saved where it stands, on Enter or when it is left. A mere visit writes nothing. */
export function SavedFigure({ label, value, onSave, ...look }: SavedFigureProps) {
  const [typed, setTyped] = useState<{ value: number | null }>()
  const [state, setState] = useState<'saving' | 'failed'>()

  async function write() {
    if (!typed || state === 'saving') return
    if (typed.value === value) return setTyped(undefined)
    if (look.max !== undefined && (typed.value ?? 0) > look.max) return
    setState('saving')
    const isSaved = await onSave(typed.value)
    setState(isSaved ? undefined : 'failed')
    if (isSaved) setTyped(undefined)
  }

  return (
    <NumberField
      {...look}
      aria-label={label}
      aria-invalid={(state === 'failed' && typed !== undefined) || undefined}
      min={0}
      decimals={3}
      trimZeros
      value={typed ? typed.value : value}
      onValueChange={(next) => setTyped({ value: next })}
      onBlur={() => void write()}
      onKeyDown={(event) => {
        if (event.key === 'Enter') void write()
        if (event.key === 'Escape' && typed) {
          event.stopPropagation()
          setTyped(undefined)
        }
      }}
    />
  )
}
