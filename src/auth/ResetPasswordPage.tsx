/*
 * Lets somebody who came by a reset link choose a new password, and shows anybody else that the
 * link is invalid. The page listens to the auth events for the recovery and for the person's
 * email, then leaves the form to `NewPassword`. That one checks the fields, updates the password,
 * signs out and goes to `/auth` after a short wait.
 */
import type { AuthError } from '@supabase/supabase-js'
import { type FormEvent, useEffect, useState } from 'react'
import { useNavigate } from 'react-router'
import { backendClient, openedForNewPassword } from '@/core/backendClient'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { AuthFrame } from './AuthFrame'
import { InvalidLink } from './InvalidLink'
import { checkedPassword, NewPasswordFields } from './NewPasswordFields'
import { clearProblem, showProblem } from './problem'
import { SubmitButton } from './SubmitButton'
import { useFieldErrors } from './useFieldErrors'

const SHORTEST = 6
/** Long enough to read the message before the page changes. */
const REDIRECT_AFTER_MS = 1500

export default function ResetPasswordPage() {
  // Starts from what `backendClient` already knows: a recovery event fired before the effect below
  // subscribes would not be heard here.
  const [isRecovery, setRecovery] = useState(openedForNewPassword)
  const [email, setEmail] = useState<string>()

  useEffect(() => {
    const { data } = backendClient.auth.onAuthStateChange((event, session) => {
      // An event without a session leaves the last known email in place.
      if (session) setEmail(session.user.email)
      if (event === 'PASSWORD_RECOVERY') setRecovery(true)
    })
    return () => data.subscription.unsubscribe()
  }, [])

  if (isRecovery) return <NewPassword email={email} />
  return (
    <InvalidLink
      title="Invalid Reset Link"
      text="This password reset link is invalid or has expired. Please request a new one."
      button="Back to Sign In"
    />
  )
}

function NewPassword({ email }: { email?: string }) {
  const navigate = useNavigate()
  const fields = useFieldErrors<'password' | 'confirmation'>()
  const [phase, setPhase] = useState<'idle' | 'busy' | 'done'>('idle')

  // The timer starts only at 'done' and is cleared if the page is left earlier, so that it can't
  // pull the person away from somewhere else.
  useEffect(() => {
    if (phase !== 'done') return
    const timer = setTimeout(() => navigate('/auth', { replace: true }), REDIRECT_AFTER_MS)
    return () => clearTimeout(timer)
  }, [phase, navigate])

  async function submit(event: FormEvent) {
    event.preventDefault()
    const password = checkedPassword(fields, SHORTEST)
    // The phase is checked as well as the password: a second submit during the update or the wait
    // before the redirect does nothing.
    if (!password || phase !== 'idle') return
    setPhase('busy')
    clearProblem()
    try {
      const { error } = await backendClient.auth.updateUser({ password })
      // `updateUser` hands its error back as a value; throwing it brings it to the same `catch` as
      // any other failure.
      if (error) throw error
      notify.success('Password updated successfully! Redirecting to sign in...')
      // Everywhere: somebody else may have known the old password.
      await backendClient.auth.signOut()
      setPhase('done')
    } catch (error) {
      // Reusing the old password is a fault of the field, so it is told there; everything else
      // becomes a general message. Either way the phase returns to 'idle' for another try.
      if ((error as AuthError).code === 'same_password') fields.point('password', failureText(error))
      else showProblem(error)
      setPhase('idle')
    }
  }

  return (
    <AuthFrame title="Set New Password" text="Enter your new password below">
      <form ref={fields.form} noValidate onSubmit={submit} onChange={fields.clear} className="grid">
        <NewPasswordFields
          email={email}
          errors={fields.errors}
          shortest={SHORTEST}
          label="New Password"
          placeholders={['••••••••', '••••••••']}
        />
        <SubmitButton busy={phase !== 'idle'}>Update Password</SubmitButton>
      </form>
    </AuthFrame>
  )
}
