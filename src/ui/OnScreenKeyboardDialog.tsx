import { Check, Delete } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Dialog, DialogBody, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '@/ui/Dialog'
import { Input } from '@/ui/Input'

const BACKSPACE = '⌫'
const SPACE = '␣'

const NUMERIC_KEYPAD_LAYOUT = [
  ['1', '2', '3'],
  ['4', '5', '6'],
  ['7', '8', '9'],
  ['.', '0', BACKSPACE],
]

const TEXT_KEYBOARD_LAYOUT = ['1234567890', 'qwertyuiop', 'asdfghjkl', 'zxcvbnm'].map((row) => [...row])

interface OnScreenKeyboardProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  mode?: 'qwerty' | 'numeric'
  initialValue?: string
  title?: string
  placeholder?: string
  submitLabel?: string
  onSubmit: (text: string) => void
}

/** For touch screens without a keyboard. Gives the text as it was typed. */
export function OnScreenKeyboardDialog({
  open,
  onOpenChange,
  mode = 'qwerty',
  ...props
}: OnScreenKeyboardProps) {
  const { title = mode === 'numeric' ? 'Enter Number' : 'On-Screen Keyboard', initialValue = '' } = props
  const field = useRef<HTMLInputElement>(null)
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        aria-describedby={undefined}
        className={mode === 'numeric' ? 'max-w-sm' : 'max-w-3xl'}
        onOpenAutoFocus={(event) => {
          event.preventDefault()
          field.current?.focus()
        }}
      >
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
        </DialogHeader>
        <Keyboard
          key={initialValue}
          field={field}
          mode={mode}
          initialValue={initialValue}
          placeholder={props.placeholder}
          submitLabel={props.submitLabel ?? 'Enter'}
          onCancel={() => onOpenChange(false)}
          onSubmit={(text) => {
            props.onSubmit(text)
            onOpenChange(false)
          }}
        />
      </DialogContent>
    </Dialog>
  )
}

interface KeyboardProps
  extends Required<Pick<OnScreenKeyboardProps, 'mode' | 'initialValue' | 'submitLabel'>> {
  field: React.RefObject<HTMLInputElement | null>
  placeholder?: string
  onCancel: () => void
  onSubmit: (text: string) => void
}

function Keyboard({
  field,
  mode,
  initialValue,
  placeholder,
  submitLabel,
  onCancel,
  onSubmit,
}: KeyboardProps) {
  const [text, setText] = useState(initialValue)
  const [isCaps, setCaps] = useState(false)
  const isNumeric = mode === 'numeric'

  function press(key: string) {
    setText((before) => {
      if (key === BACKSPACE) return before.slice(0, -1)
      return before + (key === SPACE ? ' ' : cased(key))
    })
  }
  const cased = (key: string) => (isCaps ? key.toUpperCase() : key)

  return (
    <>
      <DialogBody className="grid gap-3">
        <div className="flex gap-2">
          <Input
            ref={field}
            aria-label={placeholder ?? 'Text'}
            placeholder={placeholder}
            value={text}
            onValueChange={setText}
            autoComplete="off"
            spellCheck={false}
            // The device's own keyboard would cover this one.
            inputMode="none"
            className="h-control-lg font-mono text-xl"
            onEnter={onSubmit}
          />
          <Button variant="outline" className="h-control-lg" disabled={!text} onClick={() => setText('')}>
            Clear
          </Button>
        </div>
        {/* Fast fingers land on the next key before the last one is let go. */}
        <div data-rollover className={cn('grid gap-2', isNumeric ? 'grid-cols-3' : 'grid-cols-1')}>
          {isNumeric
            ? NUMERIC_KEYPAD_LAYOUT.flat().map((key) => (
                <Key key={key} value={key} onPress={press}>
                  {key === BACKSPACE ? <Delete aria-label="Backspace" /> : key}
                </Key>
              ))
            : TEXT_KEYBOARD_LAYOUT.map((row, at) => (
                <div key={row[0]} className="flex justify-center gap-2">
                  {at === TEXT_KEYBOARD_LAYOUT.length - 1 && (
                    <Key
                      value="caps"
                      onPress={() => setCaps(!isCaps)}
                      isPressed={isCaps}
                      className="flex-[1.6]"
                    >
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
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" size="lg" onClick={onCancel}>
          Cancel
        </Button>
        <Button size="lg" disabled={!text.trim()} onClick={() => onSubmit(text)}>
          <Check />
          {submitLabel}
        </Button>
      </DialogFooter>
    </>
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
        'pressable flex h-control-lg min-w-0 flex-1 items-center justify-center rounded-md bg-key text-lg',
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
