import { Delete } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { cn } from '@/ui/cn'

const BACKSPACE = '⌫'
const SPACE = '␣'

const NUMERIC_KEYPAD_LAYOUT = [
  ['1', '2', '3'],
  ['4', '5', '6'],
  ['7', '8', '9'],
  ['.', '0', BACKSPACE],
]

const TEXT_KEYBOARD_LAYOUT = ['1234567890', 'qwertyuiop', 'asdfghjkl', 'zxcvbnm'].map((row) => [...row])

interface OnScreenKeysProps {
  mode: 'qwerty' | 'numeric'
  /** Gives what a key does to the text. */
  onEdit: (edit: (text: string) => string) => void
}

/** The keys alone, for a field that keeps the focus. */
export function OnScreenKeys({ mode, onEdit }: OnScreenKeysProps) {
  const [isCaps, setCaps] = useState(false)
  const isNumeric = mode === 'numeric'
  const cased = (key: string) => (isCaps ? key.toUpperCase() : key)

  function press(key: string) {
    onEdit((before) => {
      if (key === BACKSPACE) return before.slice(0, -1)
      return before + (key === SPACE ? ' ' : cased(key))
    })
  }

  return (
    // Fast fingers land on the next key before the last one is let go.
    <div data-rollover className={cn('grid gap-2 low:gap-1', isNumeric ? 'grid-cols-3' : 'grid-cols-1')}>
      {isNumeric
        ? NUMERIC_KEYPAD_LAYOUT.flat().map((key) => (
            <Key key={key} value={key} onPress={press}>
              {key === BACKSPACE ? <Delete aria-label="Backspace" /> : key}
            </Key>
          ))
        : TEXT_KEYBOARD_LAYOUT.map((row, at) => (
            <div key={row[0]} className="flex justify-center gap-2 low:gap-1">
              {at === TEXT_KEYBOARD_LAYOUT.length - 1 && (
                <Key value="caps" onPress={() => setCaps(!isCaps)} isPressed={isCaps} className="flex-[1.6]">
                  {isCaps ? 'CAPS' : 'caps'}
                </Key>
              )}
              {row.map((key) => (
                <Key key={key} value={key} onPress={press}>
                  {cased(key)}
                </Key>
              ))}
              {at === TEXT_KEYBOARD_LAYOUT.length - 1 && (
                <Key value={BACKSPACE} onPress={press} className="flex-[1.6]">
                  <Delete aria-label="Backspace" />
                </Key>
              )}
            </div>
          ))}
      {!isNumeric && (
        <div className="flex justify-center">
          <Key value={SPACE} onPress={press} className="max-w-96">
            Space
          </Key>
        </div>
      )}
    </div>
  )
}

interface KeyProps {
  value: string
  onPress: (value: string) => void
  isPressed?: boolean
  className?: string
  children: ReactNode
}

function Key({ value, onPress, isPressed, className, children }: KeyProps) {
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-pressed={isPressed}
      className={cn(
        'pressable flex h-control-lg low:h-11 min-w-0 flex-1 items-center justify-center rounded-md bg-key text-lg',
        'hover:bg-key-hover aria-pressed:bg-foreground aria-pressed:text-background',
        className,
      )}
      // The text keeps the focus.
      onPointerDown={(event) => {
        event.preventDefault()
        if (event.button === 0) onPress(value)
      }}
      // By keyboard or a screen reader.
      onClick={(event) => {
        if (event.detail === 0) onPress(value)
      }}
    >
      {children}
    </button>
  )
}
