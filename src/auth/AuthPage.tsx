import { lazy, Suspense, useEffect, useEffectEvent, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { backendClient } from '@/core/backendClient'
import { useAuth } from '@/core/session/AuthProvider'
import { checkSecondFactor } from '@/core/session/MfaRouteGuard'
import { clearMfaVerified } from '@/core/session/mfaDevice'
import { notify } from '@/ui/toast'
import { AuthFrame } from './AuthFrame'
import { clearProblem, showProblem } from './problem'
import { returnPathOf } from './returnPath'
import { SignInForm } from './SignInForm'
import { nextStepFor, type SignInRefusal } from './signIn'

// Most people never see it.
const MfaCodeDialog = lazy(() => import('./MfaCodeDialog'))

/** `leaving` lasts until the next page has loaded, so that nothing flickers on the way. */
type Phase = 'idle' | 'busy' | 'second factor' | 'leaving'

const GREETING_MS = 2000

export default function AuthPage() {
  const { user, loading } = useAuth()
  const location = useLocation()
  const navigate = useNavigate()
  const [phase, setPhase] = useState<Phase>('idle')
  const returnPath = returnPathOf(location)

  function leaveFor(path: string) {
    setPhase('leaving')
    navigate(path, { replace: true })
  }

  function enter(greeting: string) {
    // It lies over the buttons at the head of the next page.
    notify.success(greeting, { duration: GREETING_MS })
    leaveFor(returnPath)
  }

  async function during(request: () => Promise<void>) {
    setPhase('busy')
    clearProblem()
    try {
      await request()
    } catch (error) {
      const { message, hint } = error as SignInRefusal
      showProblem(message, { description: hint })
    }
    setPhase((now) => (now === 'busy' ? 'idle' : now))
  }

  async function continueAs(userId: string) {
    const next = await nextStepFor(userId)
    if (next === 'second factor') return setPhase('second factor')
    if (next === 'onboarding') {
      notify.success("Welcome! Let's finish setting up your account.")
      return leaveFor('/onboarding')
    }
    enter('Signed in successfully')
  }

  const receiveSignedIn = useEffectEvent(async (userId: string) => {
    // Where the check failed, the guard in front of the return path makes it again.
    if ((await checkSecondFactor(userId)) === 'needs-code') setPhase('second factor')
    else leaveFor(returnPath)
  })

  // Also when the person signed in in another tab.
  const arrived = !loading && phase === 'idle' ? user?.id : undefined
  useEffect(() => {
    if (arrived) void receiveSignedIn(arrived)
  }, [arrived])

  async function giveUpSecondFactor() {
    clearMfaVerified()
    // Only here: whoever lacks the code must not sign the person out elsewhere.
    await backendClient.auth.signOut({ scope: 'local' })
    setPhase('idle')
    notify.info('Signed out — MFA verification cancelled')
  }

  return (
    <AuthFrame title="Welcome Back" text="Sign in to your Tillora account">
      <SignInForm busy={phase === 'busy' || phase === 'leaving'} during={during} onSignedIn={continueAs} />
      {phase === 'second factor' && (
        <Suspense>
          <MfaCodeDialog
            open
            onSuccess={() => enter('Verified — signing you in')}
            onCancel={giveUpSecondFactor}
          />
        </Suspense>
      )}
    </AuthFrame>
  )
}
