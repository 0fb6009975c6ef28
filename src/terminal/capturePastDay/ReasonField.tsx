/*
 * A labelled text box for a reason, which can also be filled from an on-screen keyboard. The text
 * belongs to the parent: typing and the keyboard's submit both go out through the same callback
 * and come back as the reason. The keyboard opens by its button, or by a tap on the box where the
 * pointer is coarse.
 */
import { Keyboard } from 'lucide-react'
import { useId, useState } from 'react'
import { Button } from '@/ui/Button'
import { Label } from '@/ui/fields/Label'
import { Textarea } from '@/ui/fields/Textarea'
import { OnScreenKeyboardDialog } from '@/ui/touch/OnScreenKeyboardDialog'

interface ReasonFieldProps {
  label: string
  placeholder: string
  keyboardTitle: string
  /** Of the text. */
  className?: string
  reason: string
  onReasonChange: (reason: string) => void
}

/** Many tills have a touch screen and no keyboard. */
export function ReasonField({
  label,
  placeholder,
  keyboardTitle,
  className,
  reason,
  onReasonChange,
}: ReasonFieldProps) {
  // Ties the label to its box, and stays unique when several such fields are on one page.
  const id = useId()
  // The keyboard is mounted only while this is true, so each opening starts from the reason as it
  // then stands.
  const [isKeyboardOpen, setKeyboardOpen] = useState(false)
  return (
    <div className="grid gap-1.5">
      <div className="flex items-end justify-between gap-2">
        <Label htmlFor={id}>{label}</Label>
        <Button variant="outline" size="sm" onClick={() => setKeyboardOpen(true)}>
          <Keyboard />
          On-screen keyboard
        </Button>
      </div>
      <Textarea
        id={id}
        rows={3}
        className={className}
        value={reason}
        onValueChange={onReasonChange}
        // Not on focus, which comes back to it when the keyboard closes.
        onClick={() => matchMedia('(pointer: coarse)').matches && setKeyboardOpen(true)}
        placeholder={placeholder}
      />
      {isKeyboardOpen && (
        <OnScreenKeyboardDialog
          open
          onOpenChange={setKeyboardOpen}
          title={keyboardTitle}
          initialValue={reason}
          placeholder="Type the reason…"
          submitLabel="Save reason"
          onSubmit={onReasonChange}
        />
      )}
    </div>
  )
}
