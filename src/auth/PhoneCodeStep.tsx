/*
 * Takes a six-digit code and has it checked by `verify`, by default the check for the person's own
 * mobile number. Sending belongs to the parent, which passes `sentTo` and `sending` and acts on
 * `onResend`. A good code leads to `onVerified`; a bad one is explained at the field.
 */
import { type FormEvent, useState } from 'react'
import { failureText, isNoReply } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { EntryField } from './EntryField'
import { verifyMobileCode } from './mobileCode'
import { clearProblem, showProblem } from './problem'
import { SubmitButton } from './SubmitButton'

interface PhoneCodeStepProps {
  sentTo: string
  sending: boolean
  onResend: () => void
  onBack: () => void
  backLabel?: string
  /**
   * Has to reject for a wrong code, as any resolved value counts as success, even false.
   */
  verify?: (code: string) => Promise<unknown>
  onVerified: () => void
}

const verifyOwnPhone = (code: string) => verifyMobileCode(code, 'Invalid code')

export function PhoneCodeStep({
  sentTo,
  sending,
  onResend,
  onBack,
  backLabel = 'Change number',
  verify = verifyOwnPhone,
  onVerified,
}: PhoneCodeStepProps) {
  const [code, setCode] = useState('')
  const [verifying, setVerifying] = useState(false)
  const [refusal, setRefusal] = useState<string>()

  async function submit(event: FormEvent) {
    event.preventDefault()
    // The dialog may have been opened out of another form.
    event.stopPropagation()
    // The button is disabled for a short code; this also covers a submit that comes by another
    // way.
    if (code.length !== 6) return setRefusal('Enter the 6-digit code')
    setVerifying(true)
    clearProblem()
    try {
      await verify(code)
      // `verifying` stays true after success, so the buttons remain locked until the parent
      // removes the step.
      onVerified()
    } catch (error) {
      // Without a reply nothing is known about the code, so it stays in the field for another try.
      if (isNoReply(error)) showProblem(error)
      else {
        setRefusal(failureText(error, 'Verification failed'))
        // The field is full: the next code would have no room.
        setCode('')
      }
      setVerifying(false)
    }
  }

  return (
    <form noValidate onSubmit={submit} className="grid">
      <EntryField
        label={`Enter the 6-digit code sent to ${sentTo}.`}
        name="code"
        inputMode="numeric"
        autoComplete="one-time-code"
        autoFocus
        placeholder="123456"
        value={code}
        error={refusal}
        onValueChange={(text) => {
          // Drops everything but digits before cutting to six, so a pasted '123 456' becomes
          // '123456' and keeps its last digit. Any change also takes back the refusal.
          setCode(text.replace(/\D/g, '').slice(0, 6))
          setRefusal(undefined)
        }}
        className="text-lg tabular-nums tracking-widest"
      />
      <div className="grid grid-cols-2 gap-2">
        <Button variant="outline" size="lg" onClick={onBack} disabled={verifying}>
          {backLabel}
        </Button>
        <SubmitButton busy={verifying} disabled={code.length !== 6}>
          {verifying ? 'Verifying' : 'Verify'}
        </SubmitButton>
      </div>
      <Button variant="link" size="sm" onClick={onResend} disabled={sending} className="justify-self-center">
        {sending ? 'Sending…' : 'Resend code'}
      </Button>
    </form>
  )
}
