/*
 * Lets an invited person set a password and, if he likes, a PIN for the POS. The page waits for
 * the session that the link brings, then shows the setup form, or a notice if the link failed or
 * there is no user. On submit the password is saved first and the PIN second; a PIN that fails
 * only gives a warning, and the person still goes on to the dashboard.
 */
import { LoaderCircle, Lock, Smartphone } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { useNavigate } from 'react-router'
import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { useAuth } from '@/core/session/AuthProvider'
import { isEasyPin } from '@/shared/easyPin'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { AuthFrame } from './AuthFrame'
import { EntryField } from './EntryField'
import { InvalidLink } from './InvalidLink'
import { checkedPassword, NewPasswordFields } from './NewPasswordFields'
import { clearProblem, showProblem } from './problem'
import { SubmitButton } from './SubmitButton'
import { useFieldErrors } from './useFieldErrors'

const SHORTEST = 8

/**
 * A link that has expired says so in the address. Whoever opens one may be signed in here as somebody else, who
 * must not be taken for the invited person.
 */
const hasFailed = () => /[?#&]error(_code)?=/.test(location.search + location.hash)

export default function AcceptInvitePage() {
  // The session that the link brings is part of what the provider restores at the start.
  const { user, loading } = useAuth()
  // Worked out once, on the first drawing, so a later change of the address can't turn a failed
  // link into a good one.
  const [failed] = useState(hasFailed)

  // A user alone isn't enough: with a failed link it may be somebody else's session. For the same
  // reason a failed link skips the waiting below and goes straight to the notice.
  if (user && !failed) return <AccountSetup userId={user.id} email={user.email} name={nameOf(user)} />
  if (loading && !failed) {
    return (
      <div role="status" className="grid min-h-svh place-content-center justify-items-center gap-3">
        <LoaderCircle className="size-8 animate-spin text-muted-foreground motion-reduce:animate-none" />
        Verifying your invitation…
      </div>
    )
  }
  return (
    <InvalidLink
      title="Invalid or Expired Link"
      text="This invitation link is invalid or has expired. Please contact your administrator for a new invite."
      button="Go to Sign In"
    />
  )
}

/**
 * The metadata can hold anything. Without a usable name the result is empty, and the title is then
 * a plain 'Welcome!'.
 */
function nameOf({ user_metadata }: { user_metadata: Record<string, unknown> }): string {
  return typeof user_metadata.full_name === 'string' ? user_metadata.full_name : ''
}

function AccountSetup({ userId, email, name }: { userId: string; email?: string; name: string }) {
  const navigate = useNavigate()
  const fields = useFieldErrors<'password' | 'confirmation' | 'pin'>()
  // Holds digits only, four at most, since the field filters what is typed: '58-2 37' becomes
  // '58237' and is cut to '5823'. The length check therefore only ever catches one to three
  // digits.
  const [pin, setPin] = useState('')
  const [saving, setSaving] = useState(false)

  // Shows the problem and points at the field when it gives false. An empty PIN skips the length
  // check, because the PIN is optional, but still passes through isEasyPin, which has to accept
  // it.
  function hasGoodPin(): boolean {
    if (pin && pin.length !== 4) {
      showProblem('PIN must be exactly 4 digits')
      fields.point('pin', 'Enter 4 digits, or none')
    } else if (isEasyPin(pin)) {
      showProblem('This PIN is too easy to guess (e.g. 0000, 1234)')
      fields.point('pin', 'Choose another PIN')
    } else {
      return true
    }
    return false
  }

  async function submit(event: FormEvent) {
    event.preventDefault()
    const password = checkedPassword(fields, SHORTEST)
    // The order matters: the PIN is looked at only once the password is good, so the person gets
    // one problem at a time. The check of saving stops a second submit while the first is under
    // way.
    if (!password || !hasGoodPin() || saving) return
    setSaving(true)
    clearProblem()
    try {
      const { error } = await backendClient.auth.updateUser({ password })
      // updateUser hands back its error instead of throwing it, so it is thrown here to reach the
      // same catch as the rest.
      if (error) throw error
      // Waits for the PIN but can't fail because of it, as savePin deals with its own errors. It
      // must come after the password, since its warning says that the password is set.
      if (pin) await savePin(userId, pin)
      notify.success('Account setup complete! Welcome to Tillora.')
      // Replaces the entry in the history, so that going back doesn't lead to the used invitation.
      // saving stays true on this path, and the button stays busy until the page is gone.
      navigate('/dashboard', { replace: true })
    } catch (error) {
      showProblem(failureText(error, 'Setup failed'))
      // Only a failure frees the button, for another attempt.
      setSaving(false)
    }
  }

  return (
    <AuthFrame
      title={name ? `Welcome, ${name}!` : 'Welcome!'}
      text="Set up your password and optional POS PIN to complete your account."
    >
      <form ref={fields.form} noValidate onSubmit={submit} onChange={fields.clear} className="grid">
        <NewPasswordFields
          email={email}
          errors={fields.errors}
          shortest={SHORTEST}
          label={
            <span className="flex items-center gap-1.5">
              <Lock className="size-4 text-muted-foreground" /> Password
            </span>
          }
          placeholders={['Min. 8 characters', 'Re-enter password']}
        />
        <EntryField
          label={
            <span className="flex items-center gap-1.5">
              <Smartphone className="size-4 text-muted-foreground" /> 4-Digit POS PIN
              <span className="font-normal text-muted-foreground">(optional)</span>
            </span>
          }
          hint="Used for POS terminal login. You can set this later if you prefer."
          error={fields.errors.pin}
          name="pin"
          value={pin}
          onValueChange={(text) => setPin(text.replace(/\D/g, '').slice(0, 4))}
          inputMode="numeric"
          autoComplete="off"
          placeholder="5823"
          // Not a password field: browsers would offer to save the PIN in place of the password.
          className="tabular-nums tracking-widest [-webkit-text-security:disc] placeholder-shown:[-webkit-text-security:none]"
        />
        <SubmitButton busy={saving} className="mt-5">
          Complete Setup
        </SubmitButton>
      </form>
    </AuthFrame>
  )
}

/** The password is set by now and stays so, whatever becomes of the PIN. */
async function savePin(userId: string, pin: string): Promise<void> {
  // Nothing is thrown on to submit, which would otherwise show 'Setup failed' although the
  // password has been changed.
  try {
    await callServerFunction('manage-user', { action: 'set_pin', userId, pin })
  } catch (error) {
    console.error('PIN setup error:', error)
    // Falls back to a general sentence when the error has no message or an empty one.
    const reason = (error as Error).message || 'PIN could not be saved.'
    notify.warning(`Password set, but PIN issue: ${reason} You can set it later from your profile.`)
  }
}
