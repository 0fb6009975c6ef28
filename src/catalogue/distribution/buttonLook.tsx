/*
 * Lists the colours and sizes a button can have, in the shape that `Select` takes. A colour's
 * value is its CSS text and the name is only a label, so another tone here also means another
 * value.
 */
import type { SelectOption } from '@/ui/fields/Select'

/** None is the department's. */
export const DEFAULT_COLOUR = ''

/**
 * The order here is the order in the list.
 */
const COLOURS = {
  Red: 'hsl(0 84% 60%)',
  Orange: 'hsl(25 95% 53%)',
  Amber: 'hsl(38 92% 50%)',
  Green: 'hsl(142 76% 36%)',
  Blue: 'hsl(217 91% 60%)',
  Purple: 'hsl(280 68% 60%)',
  Slate: 'hsl(215 20% 40%)',
}

export const COLOUR_OPTIONS: readonly SelectOption[] = [
  { value: DEFAULT_COLOUR, label: 'Default' },
  ...Object.entries(COLOURS).map(([name, value]) => ({
    value,
    label: (
      <span className="flex items-center gap-2">
        <span aria-hidden className="size-3 shrink-0 rounded-full" style={{ background: value }} />
        {name}
      </span>
    ),
  })),
]

export const SIZE_OPTIONS: readonly SelectOption[] = [
  { value: 'normal', label: 'Normal' },
  { value: 'large', label: 'Large' },
  { value: 'wide', label: 'Wide' },
  { value: 'tall', label: 'Tall' },
]
