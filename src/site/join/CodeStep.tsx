/*
 * Takes the 6-digit code sent to a guest, has the backend check it and passes the access token and
 * profile to the parent through `onVerified`. The digits live here, while the busy flag and the
 * problem text come from `useAttempt`. Typing cleans the text and clears the problem; submitting
 * checks the length before it asks the server.
 */
import { type FormEvent, useState } from 'react'
import { EntryField } from '@/auth/EntryField'
import { SubmitButton } from '@/auth/SubmitButton'
import { Button } from '@/ui/Button'
import { type MemberProfile, verifyMemberOtp } from './customerAppApi'
import { SOURCE } from './source'
import { takeFocus } from './takeFocus'
import { useAttempt } from './useAttempt'

interface CodeStepProps {
  tenantSlug: string
  challengeId: string
  branchId?: string
  sentTo: string
  onBack: () => void
  onVerified: (reply: { accessToken: string; profile: MemberProfile }) => void
}

export function CodeStep({ tenantSlug, challengeId, branchId, sentTo, onBack, onVerified }: CodeStepProps) {
  const [code, setCode] = useState('')
  const { busy, problem, setProblem, attempt } = useAttempt()

  function verify(event: FormEvent) {
    event.preventDefault()
    // The field holds nothing but digits, at most six, so the length alone tells whether the code
    // is complete. Typing `12a34-5` leaves `12345`, which stops here without a request.
    if (code.length !== 6) return setProblem('Enter the 6-digit code')
    // Spreading an absent `branchId` adds nothing, so the body has no such key when the store is
    // unknown.
    const entered = { challengeId, code, registrationSource: SOURCE, ...(branchId && { branchId }) }
    // A refused code throws before `onVerified` is reached, and the guest stays on this step.
    void attempt(async () => onVerified(await verifyMemberOtp(tenantSlug, entered)))
  }

  return (
    <form noValidate onSubmit={verify} className="grid">
      {/* Guests know the shop, and would take a message from Tillora for somebody else's. */}
      <p role="status" className="mb-4 text-base">
        We sent you a 6-digit code to {sentTo}. The message comes from Tillora.
      </p>
      <EntryField
        label="6-digit code"
        name="code"
        inputMode="numeric"
        autoComplete="one-time-code"
        ref={takeFocus}
        placeholder="••••••"
        value={code}
        error={problem}
        onValueChange={(text) => {
          // Strip first, then cut: a pasted `123 456` cut first would be `123 45` and lose its
          // last digit.
          setCode(text.replace(/\D/g, '').slice(0, 6))
          setProblem(undefined)
        }}
        className="text-lg tabular-nums tracking-widest"
      />
      <SubmitButton busy={busy}>{busy ? 'Verifying…' : 'Verify'}</SubmitButton>
      <Button variant="ghost" size="lg" className="mt-2" onClick={onBack} disabled={busy}>
        Use a different number
      </Button>
    </form>
  )
}
