/*
 * A scrolling grid of icons to choose one from, with a first button for none. It keeps no state:
 * the pressed button follows from the value, and a choice is only reported.
 */
import { X } from 'lucide-react'
import { BUTTON_ICON_CHOICES, iconByName } from '../buttons/buttonIcons'

/**
 * Shared by the button for none and the icons, so that all cells look and press alike.
 */
const ICON =
  'pressable focus-ring grid h-control place-items-center rounded-md hover:bg-muted aria-pressed:bg-foreground aria-pressed:text-background [&_svg]:size-5'

interface IconChoiceProps {
  label: string
  value: string | null
  onChoose: (name: string | null) => void
}

export function IconChoice({ label, value, onChoose }: IconChoiceProps) {
  // Both null and an empty name press the button for none. A name that is not among the choices
  // presses no button at all.
  return (
    <fieldset className="min-w-0">
      <legend className="mb-1.5 text-muted-foreground text-xs">{label}</legend>
      <div className="grid max-h-44 grid-cols-7 gap-0.5 overflow-y-auto overscroll-contain rounded-md border p-1">
        <button
          type="button"
          aria-label="None"
          title="None"
          aria-pressed={!value}
          className={ICON}
          onClick={() => onChoose(null)}
        >
          <X aria-hidden />
        </button>
        {BUTTON_ICON_CHOICES.map((name) => {
          // Each name in BUTTON_ICON_CHOICES must be known to iconByName, since React cannot
          // render a missing component.
          const Icon = iconByName(name)!
          return (
            <button
              key={name}
              type="button"
              aria-label={name}
              title={name}
              aria-pressed={name === value}
              className={ICON}
              onClick={() => onChoose(name)}
            >
              <Icon aria-hidden />
            </button>
          )
        })}
      </div>
    </fieldset>
  )
}
