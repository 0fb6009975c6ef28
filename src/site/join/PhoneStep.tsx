/*
 * Asks for a mobile number and has a one-time code sent to it. The typed text belongs to the
 * parent; `send` turns it into a full number, requests the code and passes on the challenge id
 * that the code step needs.
 */
import type { FormEvent } from 'react'
import { EntryField } from '@/auth/EntryField'
import { SubmitButton } from '@/auth/SubmitButton'
import { southAfricanMobile } from '@/shared/phone'
import { requestMemberOtp } from './customerAppApi'
import { takeFocus } from './takeFocus'
import { useAttempt } from './useAttempt'

interface PhoneStepProps {
  tenantSlug: string
  number: string
  onNumberChange: (number: string) => void
  onSent: (challengeId: string) => void
}

export function PhoneStep({ tenantSlug, number, onNumberChange, onSent }: PhoneStepProps) {
  const { busy, problem, setProblem, attempt } = useAttempt()

  function send(event: FormEvent) {
    event.preventDefault()
    // What the guest typed stays as it is in the field, and only the converted number is sent: `82
    // 123 4567` goes out as `+27821234567`. A landline such as `021 123 4567` yields nothing and
    // stops here.
    const phone = southAfricanMobile(number)
    if (!phone) return setProblem('Enter a valid South African mobile number')
    void attempt(async () => onSent((await requestMemberOtp(tenantSlug, phone)).challengeId))
  }

  return (
    <form noValidate onSubmit={send}>
      <EntryField
        label="Mobile number"
        type="tel"
        name="phone"
        autoComplete="tel"
        ref={takeFocus}
        placeholder="e.g. 082 123 4567"
        value={number}
        error={problem}
        onValueChange={(text) => {
          onNumberChange(text)
          setProblem(undefined)
        }}
      />
      <SubmitButton busy={busy}>{busy ? 'Sending…' : 'Send code'}</SubmitButton>
    </form>
  )
}
