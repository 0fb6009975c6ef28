/*
 * Takes a note, typed into the field or on an on-screen keyboard, and passes both to the same
 * onChange. The text belongs to the caller; the only state kept here is whether the keyboard is
 * open.
 */
import { Keyboard } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { Textarea } from '@/ui/fields/Textarea'
import { OnScreenKeyboardDialog } from '@/ui/touch/OnScreenKeyboardDialog'

interface NotesFieldProps {
  value: string
  onChange: (notes: string) => void
  disabled: boolean
  label?: string
  /** Why a note is wanted. */
  warning: string | null
}

/**
 * Shared by the field and the keyboard's dialog, so that both ask for the same thing.
 */
const PLACEHOLDER = 'Add any notes about the cash count...'

/** What a difference came from. Many tills have no keyboard. */
export function NotesField({
  value,
  onChange,
  disabled,
  label = 'Notes (optional)',
  warning,
}: NotesFieldProps) {
  // The keyboard is mounted only while this is true, so each opening starts from the present note,
  // including what was typed into the field since the last one.
  const [isKeyboardOpen, setKeyboardOpen] = useState(false)
  return (
    <div className="grid gap-1 pt-2">
      <p className="text-balance text-sm text-warning" role="status">
        {warning}
      </p>
      <h3 className="font-medium">{label}</h3>
      <div className="flex items-start gap-2">
        <Textarea
          aria-label="Notes"
          className="min-h-11"
          placeholder={PLACEHOLDER}
          value={value}
          disabled={disabled}
          onValueChange={onChange}
        />
        <Button variant="outline" disabled={disabled} onClick={() => setKeyboardOpen(true)}>
          <Keyboard aria-hidden />
          Keyboard
        </Button>
      </div>
      {isKeyboardOpen && (
        <OnScreenKeyboardDialog
          open
          onOpenChange={setKeyboardOpen}
          title="Cash-Up Notes"
          placeholder={PLACEHOLDER}
          submitLabel="Save Notes"
          initialValue={value}
          onSubmit={onChange}
        />
      )}
    </div>
  )
}
