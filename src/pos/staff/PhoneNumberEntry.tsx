import { LoaderCircle } from 'lucide-react'
import { PinKeypad } from '@/device/staff/PinKeypad'
import { Button } from '@/ui/Button'
import { Label } from '@/ui/fields/Label'
import { DigitField } from './DigitField'

/** As long as numbers get anywhere, country code included. */
const LONGEST_NUMBER = 15

interface PhoneNumberEntryProps {
  phone: string
  onChange: (phone: string) => void
  isSending: boolean
  onSend: () => void
}

export function PhoneNumberEntry({ phone, onChange, isSending, onSend }: PhoneNumberEntryProps) {
  return (
    <div className="grid gap-3">
      <div className="grid gap-1.5">
        <Label htmlFor="check-phone">Mobile number</Label>
        <DigitField
          id="check-phone"
          placeholder="0791234567"
          aria-describedby="check-phone-hint"
          value={phone}
          maxLength={LONGEST_NUMBER}
          onChange={onChange}
          onSubmit={onSend}
        />
        <p id="check-phone-hint" className="text-muted-foreground text-sm">
          Use the keypad below. We'll text a 6-digit code to confirm.
        </p>
      </div>
      <PinKeypad value={phone} maxLength={LONGEST_NUMBER} onChange={onChange} />
      <Button size="lg" disabled={isSending} onClick={onSend}>
        {isSending && <LoaderCircle aria-hidden className="animate-spin" />}
        {isSending ? 'Sending' : 'Send verification code'}
      </Button>
    </div>
  )
}
