/*
 * Asks for a mobile number and turns it into international form as soon as it is complete. The
 * parent owns the text and does the sending; this step only reports changes and the submit.
 */
import type { FormEvent } from 'react'
import { isE164Phone, normalizePhoneE164 } from '@/shared/phone'
import { EntryField } from './EntryField'
import { SubmitButton } from './SubmitButton'

interface PhoneNumberStepProps {
  number: string
  onNumberChange: (number: string) => void
  sending: boolean
  onSend: (event: FormEvent) => void
}

export function PhoneNumberStep({ number, onNumberChange, sending, onSend }: PhoneNumberStepProps) {
  // Takes the normalised number only if it is a valid one: 0791234567 becomes +27791234567.
  // Otherwise the text stays as typed, so that an unfinished number isn't rewritten under the
  // cursor.
  function complete(text: string) {
    const phone = normalizePhoneE164(text)
    onNumberChange(isE164Phone(phone) ? phone : text)
  }

  return (
    <form noValidate onSubmit={onSend} className="grid gap-5">
      <EntryField
        label="Mobile number"
        hint="South African numbers like 0791234567 are auto-converted to +27791234567. We'll text you a 6-digit code."
        type="tel"
        name="phone"
        autoComplete="tel"
        autoFocus
        placeholder="0791234567 or +27791234567"
        value={number}
        // The first nine digits of 27791234567 would pass for a whole number without its 0.
        onValueChange={(text) => (text.trim().startsWith('0') ? complete(text) : onNumberChange(text))}
        onBlur={(event) => complete(event.target.value)}
      />
      <SubmitButton busy={sending}>{sending ? 'Sending' : 'Send verification code'}</SubmitButton>
    </form>
  )
}
