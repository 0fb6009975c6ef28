import { LoaderCircle } from 'lucide-react'
import { useRef, useState } from 'react'
import { PinKeypad } from '@/device/staff/PinKeypad'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { DigitField } from './DigitField'

const CODE_LENGTH = 6

interface PhoneCodeEntryProps {
  sentTo: string
  isVerifying: boolean
  /** Ends when the code has been refused, too. */
  onVerify: (code: string) => Promise<void>
  onChangeNumber: () => void
}

export function PhoneCodeEntry({ sentTo, isVerifying, onVerify, onChangeNumber }: PhoneCodeEntryProps) {
  const [code, setCode] = useState('')
  const field = useRef<HTMLInputElement>(null)
  const isComplete = code.length === CODE_LENGTH
  async function verify() {
    if (!isComplete) {
      notify.error('Enter the 6-digit code')
      return
    }
    await onVerify(code)
    setCode('')
    // The button that was pressed has been disabled, and with it the focus has gone.
    field.current?.focus()
  }
  return (
    <div className="grid gap-3">
      <label htmlFor="check-code" className="text-sm">
        Enter the 6-digit code sent to <strong className="whitespace-nowrap tabular-nums">{sentTo}</strong>.
      </label>
      <DigitField
        data-secret
        ref={field}
        id="check-code"
        placeholder="------"
        value={code}
        maxLength={CODE_LENGTH}
        // Disabled it would lose the focus, and with it the keyboard.
        aria-busy={isVerifying}
        onChange={(typed) => !isVerifying && setCode(typed)}
        onSubmit={verify}
      />
      <PinKeypad value={code} maxLength={CODE_LENGTH} disabled={isVerifying} onChange={setCode} />
      <div className="grid grid-cols-2 gap-2">
        <Button variant="outline" size="lg" className="px-2" disabled={isVerifying} onClick={onChangeNumber}>
          Change number
        </Button>
        <Button size="lg" className="px-2" disabled={isVerifying || !isComplete} onClick={verify}>
          {isVerifying && <LoaderCircle aria-hidden className="animate-spin" />}
          {isVerifying ? 'Verifying' : 'Verify & clock in'}
        </Button>
      </div>
    </div>
  )
}
