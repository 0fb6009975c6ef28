/*
 * Keeps the desktop coordinates for a window that a shortcut opens, and shows them. With a screen,
 * the component names it in plain text; without one, it offers two whole-number fields that report
 * through onChange. The caller hands the same screen to the hook and the component, so that the
 * text shown and the coordinates it puts in its command agree.
 */
import { useState } from 'react'
import { Field } from '@/ui/fields/Field'
import { NumberField } from '@/ui/fields/NumberField'
import type { Position } from './launchFiles'
import { type DetectedScreen, placeText } from './screens'

/** Where a window opens: on the screen chosen for it, else where somebody says. It then begins at the last screen's. */
export function useWindowPosition(screen: DetectedScreen | undefined, first: Position) {
  const [position, setPosition] = useState(first)
  // Setting state during a render makes React render again before it draws, so no outdated
  // position appears. The comparison ends the repetition: from 0,0 with a screen at 1920,0 the
  // first pass sets the state, and the second finds both numbers equal.
  if (screen && (position.x !== screen.left || position.y !== screen.top)) {
    setPosition({ x: screen.left, y: screen.top })
  }
  return [position, setPosition] as const
}

interface PlaceOnDesktopProps {
  screen?: DetectedScreen
  position: Position
  onChange: (position: Position) => void
}

export function PlaceOnDesktop({ screen, position, onChange }: PlaceOnDesktopProps) {
  if (screen) {
    return (
      <p className="text-muted-foreground">
        <span className="text-foreground">{placeText(screen)}</span> — from Screen Layout above
      </p>
    )
  }
  const whole = { decimals: 0, className: 'w-28' }
  return (
    <div className="flex flex-wrap items-end gap-3">
      <Field label="Position X:">
        {(aria) => (
          <NumberField
            {...aria}
            {...whole}
            value={position.x}
            onValueChange={(x) => onChange({ ...position, x: x ?? 0 })}
          />
        )}
      </Field>
      <Field label="Y:">
        {(aria) => (
          <NumberField
            {...aria}
            {...whole}
            value={position.y}
            onValueChange={(y) => onChange({ ...position, y: y ?? 0 })}
          />
        )}
      </Field>
      <p className="flex min-h-control items-center text-muted-foreground text-xs">
        (set this in Screen Layout above, or enter manually)
      </p>
    </div>
  )
}
