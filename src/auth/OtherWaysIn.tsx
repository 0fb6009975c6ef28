/*
 * Offers sign-in by passkey and by camera beside the password form. Both take the address typed
 * there, and both finish in `onSignedIn` run under the parent's `during`. The passkey does all its
 * work inside that call, while the camera first opens a dialog and enters it only after success.
 */
import { Fingerprint, ScanFace } from 'lucide-react'
import { lazy, Suspense, use, useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { faceSecretOf, isFaceWaiting } from './face/faceBrowser'
import { logLoginAttempt } from './loginAttempts'
import { canUsePasskeys, signInWithPasskey } from './passkeys/passkeys'
import { showProblem } from './problem'
import { refuseBlockedAddress, SignInRefusal } from './signIn'

// It brings 8 MB along.
const FaceSignInDialog = lazy(() => import('./face/FaceSignInDialog'))

/**
 * Made once, as the module loads: `use` needs the same promise on every render. Until it settles
 * the component suspends, so a parent has to supply the Suspense boundary.
 */
const hasPasskeys = canUsePasskeys()

interface OtherWaysInProps {
  busy: boolean
  during: (request: () => Promise<void>) => Promise<void>
  /** The typed address; undefined where there is none, which has been said by then. */
  readEmail: () => string | undefined
  onSignedIn: (greeting: string) => Promise<void>
}

export default function OtherWaysIn({ busy, during, readEmail, onSignedIn }: OtherWaysInProps) {
  const offersPasskeys = use(hasPasskeys)
  const [faceOf, setFaceOf] = useState<string>()

  // The address check and `onSignedIn` stand outside the `try`, so that a failure of theirs isn't
  // logged as a failed passkey. A failed passkey is logged first and then thrown as a
  // `SignInRefusal`, whose message `during` shows.
  async function enterByPasskey(email: string) {
    await refuseBlockedAddress()
    try {
      await signInWithPasskey(email)
    } catch (error) {
      await logLoginAttempt(email, false, 'biometric_failed')
      throw new SignInRefusal(failureText(error, 'Biometric login failed.'))
    }
    await logLoginAttempt(email, true)
    await onSignedIn('Biometric login successful!')
  }

  // A waiting face is asked about first, since it has its own advice: one sign-in by password. The
  // dialog opens only if there is a secret for this address.
  function openCamera(email: string) {
    if (isFaceWaiting(email)) {
      return showProblem('Sign in with your password once. From then on your face opens this browser.')
    }
    if (faceSecretOf(email)) return setFaceOf(email)
    showProblem('No face is enrolled for this address in this browser.', {
      description: 'Sign in with your password, then enrol your face in Settings, Biometric Sign-in.',
    })
  }

  // Reads the address at the click, not at the render. Without one nothing happens here, as
  // `readEmail` has already told the person.
  const withEmail = (act: (email: string) => unknown) => () => {
    const email = readEmail()
    if (email) void act(email)
  }

  return (
    <>
      {offersPasskeys && (
        <Button
          variant="outline"
          size="lg"
          disabled={busy}
          onClick={withEmail((email) => during(() => enterByPasskey(email)))}
        >
          <Fingerprint /> Sign in with Face ID / Windows Hello
        </Button>
      )}
      <Button variant="outline" size="lg" disabled={busy} onClick={withEmail(openCamera)}>
        <ScanFace /> Sign in with Face (Camera)
      </Button>
      {faceOf && (
        <Suspense>
          <FaceSignInDialog
            email={faceOf}
            onClose={() => setFaceOf(undefined)}
            onSuccess={() => {
              // Takes the dialog away first; the rest of the sign-in then shows as busy on the
              // form.
              setFaceOf(undefined)
              void during(() => onSignedIn('Signed in with face recognition'))
            }}
          />
        </Suspense>
      )}
    </>
  )
}
