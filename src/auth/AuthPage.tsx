/*
 * Takes a person from the sign-in form to the next page, with `phase` deciding what is shown and
 * which effects may act. A finished form calls `arrive`, which opens the code dialog if a code is
 * owed and otherwise lets the person in; a good code goes on through `enterAfterCode`. Both end in
 * `leaveFor`. Two effects serve those who don't come by the form: one for a user who is already
 * there, one for an arrival that was cut short.
 */
import { lazy, Suspense, useEffect, useEffectEvent, useState } from 'react'
import { Link, useLocation, useNavigate } from 'react-router'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { useAuth } from '@/core/session/AuthProvider'
import { isTerminalRoute } from '@/core/session/inactivity'
import { isRegisteredDevice } from '@/core/shell/shellCreds'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { AuthFrame } from './AuthFrame'
import { forgetArrival, isArriving, letIn, owesCode, turnBack } from './arrival'
import { clearProblem, showProblem } from './problem'
import { returnPathOf } from './returnPath'
import { SignInForm } from './SignInForm'
import { isNewHere, type SignInRefusal } from './signIn'
import { useConfirmedEmail } from './signup/useConfirmedEmail'
import { useNextPage } from './useNextPage'

// Most people never see them.
const MfaCodeDialog = lazy(() => import('./MfaCodeDialog'))
const SignupWizard = loadedOnDemand(() => import('./signup/SignupWizard'))

/** `leaving` lasts until the next page has loaded, so that nothing flickers on the way. */
type Phase = 'idle' | 'busy' | 'second factor' | 'leaving'

const GREETING_MS = 2000

/** Where whoever runs the system opens companies himself; the server refuses strangers by the same setting. */
const MAY_SIGN_UP = import.meta.env.VITE_SIGN_UP !== 'closed'

export default function AuthPage() {
  const { user, loading } = useAuth()
  const location = useLocation()
  const navigate = useNavigate()
  const [phase, setPhase] = useState<Phase>('idle')
  const [isResumed, setIsResumed] = useState(false)
  // Read from the address on the first render only: `?mode=signup` opens the wizard at once, and
  // later changes to the query don't switch it.
  const [isSigningUp, setIsSigningUp] = useState(
    () => MAY_SIGN_UP && new URLSearchParams(location.search).get('mode') === 'signup',
  )
  const confirmed = useConfirmedEmail()
  const returnPath = returnPathOf(location)
  useNextPage(returnPath)

  // Sets the phase first, so that the form stays busy while the next page loads. The history entry
  // is replaced, so that Back doesn't lead to a finished sign-in.
  function leaveFor(path: string) {
    setPhase('leaving')
    navigate(path, { replace: true })
  }

  function enter(greeting: string) {
    // It lies over the buttons at the head of the next page.
    notify.success(greeting, { duration: GREETING_MS })
    leaveFor(returnPath)
  }

  // Wraps every request of the form and the dialog: busy while it runs, its failure shown as a
  // message. It never passes the error on, so callers may drop the promise.
  async function during(request: () => Promise<void>) {
    setPhase('busy')
    clearProblem()
    try {
      await request()
    } catch (error) {
      const { message, hint } = error as SignInRefusal
      showProblem(message, { description: hint })
    }
    // Only 'busy' falls back to 'idle'. The request may have set 'second factor' or 'leaving'
    // meanwhile, and resetting those would close the dialog or free the form too early. The
    // updater form is needed because `phase` in this closure is still the value from before the
    // request.
    setPhase((now) => (now === 'busy' ? 'idle' : now))
  }

  // The order matters: while a code is owed, the function ends at the dialog, before `letIn`. Only
  // afterwards is there an id by which to ask whether the person is new here.
  async function arrive({ isResumed = false, greeting = 'Signed in successfully' } = {}) {
    if (await owesCode()) {
      setIsResumed(isResumed)
      return setPhase('second factor')
    }
    const { id } = await letIn()
    // Who came to make a till of this device isn't taken away from it.
    if (!isTerminalRoute(returnPath) && (await isNewHere(id))) {
      notify.success("Welcome! Let's finish setting up your account.")
      return leaveFor('/onboarding')
    }
    enter(greeting)
  }

  // The dialog has had its code accepted by now, so `owesCode` isn't asked again.
  const enterAfterCode = () =>
    during(async () => {
      await letIn()
      enter('Verified — signing you in')
    })

  const greet = useEffectEvent(() => {
    forgetArrival()
    leaveFor(returnPath)
  })
  // Also when the person signed in in another tab.
  const isWaiting = phase === 'idle' || phase === 'second factor'
  // Undefined during 'busy' and 'leaving': a user who appears in the middle of a sign-in would
  // otherwise set off `greet` and overtake the way that `arrive` chooses, such as the one to
  // onboarding.
  const arrived = !loading && isWaiting ? user?.id : undefined
  useEffect(() => {
    if (arrived) greet()
  }, [arrived])

  // The page was left or reloaded before the code was entered.
  const resume = useEffectEvent(() => {
    // A user who is already there is left to `greet`; without a started arrival the plain form
    // stays.
    if (user || !isArriving()) return
    void during(() => arrive({ isResumed: true }))
  })
  useEffect(() => {
    if (!loading) resume()
  }, [loading])

  // The dialog stays until `turnBack` is through, so the form isn't offered again before that.
  async function giveUpSecondFactor() {
    await turnBack()
    setPhase('idle')
    notify.info('Signed out — MFA verification cancelled')
  }

  function startAnew(reason: string) {
    setPhase('idle')
    showProblem(reason)
  }

  if (isSigningUp) {
    return (
      <Suspense fallback={<PageSkeleton />}>
        <SignupWizard onSwitchToLogin={() => setIsSigningUp(false)} />
      </Suspense>
    )
  }

  return (
    <AuthFrame title="Welcome Back" text="Sign in to your Tillora account">
      <SignInForm
        email={confirmed}
        busy={phase === 'busy' || phase === 'leaving'}
        during={during}
        onSignedIn={(greeting) => arrive({ greeting })}
      />
      {MAY_SIGN_UP && (
        <p className="mt-4 text-center text-muted-foreground">
          Don't have an account?{' '}
          <Button variant="link" className="touch-area h-auto px-0" onClick={() => setIsSigningUp(true)}>
            Create one
          </Button>
        </p>
      )}
      {isRegisteredDevice() && (
        <Button asChild variant="outline" className="mt-3 w-full">
          <Link to={TERMINAL_SIGN_IN}>Back to the POS Terminal</Link>
        </Button>
      )}
      {phase === 'second factor' && (
        <Suspense>
          <MfaCodeDialog
            open
            isResumed={isResumed}
            // Every cashier stands before a terminal.
            mayTrust={!isTerminalRoute(returnPath)}
            onSuccess={enterAfterCode}
            onCancel={giveUpSecondFactor}
            onExpired={startAnew}
          />
        </Suspense>
      )}
    </AuthFrame>
  )
}
