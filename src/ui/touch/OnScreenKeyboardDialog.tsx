import { Check } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { OnScreenKeys } from '@/ui/touch/OnScreenKeys'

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
        <OnScreenKeys mode={mode} onEdit={setText} />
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
