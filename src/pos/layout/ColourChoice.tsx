/*
 * Offers a row of ready colours and the browser's own colour picker, and reports either choice
 * through one callback. The chosen colour belongs to the caller. The only state kept here is the
 * colour that the picker is passing over before a choice is made.
 */
import { useEffect, useRef, useState } from 'react'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { BUTTON_COLOURS } from '../buttons/buttonIcons'
import { filledWith } from '../grid/tileColours'

/**
 * A colour input takes only a hash and six hex digits: #3b82f6 passes, #abc and colour names do
 * not.
 */
const HEX = /^#[\da-f]{6}$/i
/**
 * What the picker shows when the value has no such form. It is not reported unless someone picks
 * it.
 */
const FIRST_PICKED = '#3b82f6'

interface ColourChoiceProps {
  label: string
  pickerLabel: string
  /** A department always has a colour. */
  hasDefault?: boolean
  value: string | null
  onChoose: (colour: string | null) => void
}

/** The colours of tiles, and a picker for any other. */
export function ColourChoice({ label, pickerLabel, hasDefault, value, onChoose }: ColourChoiceProps) {
  // A choice with an empty value means no colour. It is offered only with hasDefault, counts as
  // pressed when value is null, and is reported as null.
  return (
    <fieldset className="grid min-w-0 gap-1.5">
      <legend className="mb-1.5 text-muted-foreground text-xs">{label}</legend>
      <div className="grid grid-cols-4 gap-1">
        {BUTTON_COLOURS.filter((colour) => hasDefault || colour.value).map((colour) => (
          <button
            key={colour.label}
            type="button"
            aria-pressed={colour.value === (value ?? '')}
            className={cn(
              'pressable focus-ring h-control min-w-0 truncate rounded-md px-1 text-xs aria-pressed:outline-2 aria-pressed:outline-foreground',
              colour.value ? filledWith(colour.value) : 'border bg-card',
            )}
            onClick={() => onChoose(colour.value || null)}
          >
            {colour.label}
          </button>
        ))}
      </div>
      <Field label={pickerLabel} inline>
        {(aria) => <ColourPicker {...aria} value={value} onPick={onChoose} />}
      </Field>
    </fieldset>
  )
}

interface ColourPickerProps {
  id: string
  value: string | null
  onPick: (colour: string) => void
}

function ColourPicker({ value, onPick, ...aria }: ColourPickerProps) {
  const input = useRef<HTMLInputElement>(null)
  // The colour under the pointer while the picker is open. Null means that the value from outside
  // is shown.
  const [picked, setPicked] = useState<string | null>(null)
  // The listener below is added once, on mount, and would keep calling the first onPick. Through
  // this ref, set on each render, it reaches the current one.
  const latest = useRef(onPick)
  latest.current = onPick
  // React reports each colour that the pointer passes. The browser's own event comes once one was chosen.
  useEffect(() => {
    const element = input.current
    const pick = () => {
      latest.current(element!.value)
      // Hands the display back to value, so the input shows what the caller holds and not what was
      // last passed over.
      setPicked(null)
    }
    element?.addEventListener('change', pick)
    return () => element?.removeEventListener('change', pick)
  }, [])
  return (
    <Input
      {...aria}
      ref={input}
      type="color"
      className="w-14 cursor-pointer p-1"
      value={picked ?? (HEX.test(value ?? '') ? value! : FIRST_PICKED)}
      onValueChange={setPicked}
    />
  )
}
