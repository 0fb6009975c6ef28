/*
 * Edits one note, either in a text area or through an on-screen keyboard behind a button that only
 * tills show. The parent owns the text: the text area reports changes as they are typed, while the
 * keyboard dialog starts from the current value and hands its text over on submit. Nothing but the
 * open state of that dialog is kept here.
 */
import { Keyboard } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Textarea } from '@/ui/fields/Textarea'
import { OnScreenKeyboardDialog } from '@/ui/touch/OnScreenKeyboardDialog'

interface NotesFieldProps {
  value: string
  label: string
  hint: string
  /** Of the on-screen keyboard. */
  title?: string
  /**
   * The parent decides when a note is required. False leaves `aria-invalid` out altogether.
   */
  isMissing: boolean
  /**
   * Gets the whole new text, whichever of the two ways it was entered.
   */
  onChange: (notes: string) => void
}

export function NotesField({
  value,
  label,
  hint,
  title = 'Day-End Notes',
  isMissing,
  onChange,
}: NotesFieldProps) {
  const [isTyping, setIsTyping] = useState(false)
  return (
    <Field label={label} className="max-w-3xl">
      {(aria) => (
        <div className="flex items-start gap-2">
          <Textarea
            {...aria}
            aria-invalid={isMissing || undefined}
            className="min-h-control"
            rows={1}
            placeholder={hint}
            value={value}
            onValueChange={onChange}
          />
          <Button
            variant="outline"
            size="icon"
            aria-label="Keyboard"
            className="hidden till:inline-flex"
            onClick={() => setIsTyping(true)}
          >
            <Keyboard />
          </Button>
          <OnScreenKeyboardDialog
            open={isTyping}
            onOpenChange={setIsTyping}
            initialValue={value}
            title={title}
            placeholder={hint}
            submitLabel="Save Notes"
            onSubmit={onChange}
          />
        </div>
      )}
    </Field>
  )
}
