/*
 * Takes an email address and a password and signs the person in, or sends a reset link for the
 * address alone. The fields are uncontrolled: their values are read from the DOM through fieldOf
 * when a request starts, and state holds just the bot-check token and the address awaiting
 * confirmation. Requests run inside during, which reports failures, so the functions here throw
 * rather than show them. On a submit the order is blocked-address check, bot check, password, then
 * onSignedIn.
 */
import { type FormEvent, lazy, Suspense, useEffect, useRef, useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { isDesktopShell } from './desktopShell'
import { EntryField } from './EntryField'
import { showProblem } from './problem'
import { getPublicOrigin } from './publicOrigin'
import { SubmitButton } from './SubmitButton'
import { refuseBlockedAddress, SignInRefusal, signInWithPassword, verifyPerson } from './signIn'
import { UnconfirmedAddress } from './signup/UnconfirmedAddress'
import { type TurnstileHandle, TurnstileWidget } from './TurnstileWidget'
import { useFieldErrors } from './useFieldErrors'

// The form is there first.
const OtherWaysIn = lazy(() => import('./OtherWaysIn'))

interface SignInFormProps {
  /** Known already, so that only the password is left to type. */
  email?: string
  busy: boolean
  /** Runs a request, during which the form waits; a failure is shown by its message. */
  during: (request: () => Promise<void>) => Promise<void>
  onSignedIn: (greeting?: string) => Promise<void>
}

export function SignInForm({ email, busy, during, onSignedIn }: SignInFormProps) {
  const { form, errors, fieldOf, clear, point } = useFieldErrors<'email' | 'password'>()
  const challenge = useRef<TurnstileHandle>(null)
  // Null means no unspent token: the submit button stays disabled until the widget delivers one,
  // except in the desktop shell.
  const [token, setToken] = useState<string | null>(null)
  // Holds the address that was tried, not the field's present content, so editing the field does
  // not change the notice.
  const [unconfirmed, setUnconfirmed] = useState<string | null>(null)
  const needsToken = !isDesktopShell()

  // It comes a moment after the page, when a password may already stand in its field.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the fields are always those of this form
  useEffect(() => {
    // An address typed by hand wins over the one handed in. Focus moves on just when the address
    // was filled in here.
    if (!email || fieldOf('email').value) return
    fieldOf('email').value = email
    fieldOf('password').focus()
  }, [email])

  const readEmail = () => fieldOf('email').value.trim()

  /** What the browser knows about an address is enough: whether it exists is nobody's business here. */
  function hasUsableEmail(): boolean {
    // An empty field is no type mismatch to the browser, so emptiness is tested separately: "" and
    // "naledi@" both fail, each with its own message.
    if (readEmail() && !fieldOf('email').validity.typeMismatch) return true
    point('email', readEmail() ? 'This address is not complete' : 'Enter your email address')
    return false
  }

  async function signIn() {
    await refuseBlockedAddress()
    if (needsToken) {
      if (!token) throw new SignInRefusal('Please complete the human verification check.')
      // The token is spent whether verification passes or fails. It is dropped before the reset
      // because, where no check is required, reset reports a substitute token at once; the other
      // order would wipe that and leave the button disabled.
      await verifyPerson(token).finally(() => {
        setToken(null)
        challenge.current?.reset()
      })
    }
    await signInWithPassword(readEmail(), fieldOf('password').value)
    await onSignedIn()
  }

  async function submit(event: FormEvent) {
    event.preventDefault()
    // A submit that comes while a request runs is ignored. The address is checked before the
    // password, so one field is pointed out at a time.
    if (busy || !hasUsableEmail()) return
    if (!fieldOf('password').value) return point('password', 'Enter your password')
    clear()
    setUnconfirmed(null)
    await during(() =>
      signIn().catch((error) => {
        // Marks the field or opens the notice, then throws on, since during needs the failure to
        // show its message.
        if (error.code === 'invalid_credentials') point('password', 'Check your email address and password')
        if (error.code === 'email_not_confirmed') setUnconfirmed(readEmail())
        throw error
      }),
    )
  }

  /** For what needs the address alone. */
  function usableEmail(): string | undefined {
    // An empty field gets a message and a mark at the field; an incomplete address gets the mark
    // alone.
    if (!readEmail()) showProblem('Please enter your email address first')
    if (!hasUsableEmail()) return
    clear()
    return readEmail()
  }

  async function sendResetLink() {
    const email = usableEmail()
    if (!email) return
    await during(async () => {
      // The link is opened from a mail, so it needs the public origin; a desktop page opened from
      // a file has none to offer.
      const redirectTo = `${getPublicOrigin()}/reset-password`
      const { error } = await backendClient.auth.resetPasswordForEmail(email, { redirectTo })
      // The client hands the error back instead of throwing, and without this line the success
      // message would follow a failure.
      if (error) throw error
      notify.success('Password reset link sent! Check your email.')
    })
  }

  return (
    <form ref={form} noValidate onSubmit={submit} onChange={clear} className="grid">
      <EntryField
        label="Email"
        error={errors.email}
        type="email"
        name="email"
        autoComplete="username"
        autoCapitalize="none"
        spellCheck={false}
        autoFocus
        required
        placeholder="you@company.co.za"
      />
      <div className="relative">
        <EntryField
          label="Password"
          error={errors.password}
          type="password"
          name="password"
          autoComplete="current-password"
          required
          placeholder="••••••••"
          className="placeholder:text-mark"
        />
        <Button
          variant="link"
          disabled={busy}
          onClick={sendResetLink}
          className="touch-area absolute top-0 right-0 h-5 px-0"
        >
          Forgot password?
        </Button>
      </div>
      {unconfirmed && <UnconfirmedAddress email={unconfirmed} />}
      <div>
        {needsToken && (
          <TurnstileWidget
            ref={challenge}
            onVerify={setToken}
            onExpire={() => setToken(null)}
            onError={() => setToken(null)}
          />
        )}
        <SubmitButton busy={busy} disabled={needsToken && !token}>
          Sign In
        </SubmitButton>
      </div>
      <div className="mt-3 grid min-h-control-lg gap-2">
        <Suspense>
          <OtherWaysIn busy={busy} during={during} readEmail={usableEmail} onSignedIn={onSignedIn} />
        </Suspense>
      </div>
    </form>
  )
}
