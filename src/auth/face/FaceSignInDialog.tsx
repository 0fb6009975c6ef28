/*
 * Signs a person in by face for an address that is already known. A press of the button runs a
 * liveness check and then the matching, both on the same video element, and onSuccess is called
 * when both have passed. The phase tells how far this has come: it is held by the outer dialog,
 * which refuses to close while busy, and set by the inner part, which does the work.
 */
import { useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { clearProblem, showProblem } from '../problem'
import { SubmitButton } from '../SubmitButton'
import { CameraPicture } from './CameraPicture'
import { checkLiveness, signInWithFace } from './faces'
import { LivenessBox } from './LivenessBox'
import { pickChallenge } from './liveness'
import { useFaceCamera } from './useFaceCamera'

interface FaceSignInDialogProps {
  email: string
  onClose: () => void
  /** The person has been recognised, and is arriving. */
  onSuccess: () => void
}

/**
 * An attempt runs from idle through liveness to matching and back to idle, whether it succeeds or
 * fails; a failed liveness check skips matching.
 */
type Phase = 'idle' | 'liveness' | 'matching'

/**
 * Keyed by phase, so a new phase needs a label here too.
 */
const BUTTON = { idle: 'Start sign-in', liveness: 'Verifying liveness…', matching: 'Matching…' }

export default function FaceSignInDialog({ email, onClose, onSuccess }: FaceSignInDialogProps) {
  const [phase, setPhase] = useState<Phase>('idle')
  const isBusy = phase !== 'idle'
  return (
    // What goes on would else sign somebody in who has given up.
    <Dialog open onOpenChange={() => isBusy || onClose()}>
      <DialogContent className="max-w-md">
        <DialogHeader>
          <DialogTitle>Sign in with Face Recognition</DialogTitle>
          <DialogDescription>
            Centre your face in the frame for <b className="wrap-anywhere">{email}</b> and press Sign In.
          </DialogDescription>
        </DialogHeader>
        <DialogBody>
          <Recognition {...{ email, phase, setPhase, onClose, onSuccess }} />
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

/**
 * The phase is handed down with its setter because closing is decided in the dialog above, outside
 * this component.
 */
type RecognitionProps = FaceSignInDialogProps & { phase: Phase; setPhase: (phase: Phase) => void }

function Recognition({ email, phase, setPhase, onClose, onSuccess }: RecognitionProps) {
  const camera = useFaceCamera()
  const [challenge, setChallenge] = useState(pickChallenge)
  const [progress, setProgress] = useState(0)
  const isBusy = phase !== 'idle'

  async function recognise() {
    setProgress(0)
    setPhase('liveness')
    const { passed, reason } = await checkLiveness(camera.video.current!, challenge, setProgress)
    // A failed check throws, so the face is never sent for matching; the reason becomes the
    // message shown by start.
    if (!passed) throw new Error(reason)
    setPhase('matching')
    await signInWithFace(email, camera.video.current!)
  }

  async function start() {
    // A message from the last attempt would otherwise still stand while the new one runs.
    clearProblem()
    try {
      await recognise()
      onSuccess()
    } catch (error) {
      // The next attempt gets a newly picked challenge, also when the liveness check had passed
      // and the matching failed.
      setChallenge(pickChallenge())
      showProblem(failureText(error, 'Face not recognised'))
    }
    // Reached after failure as well, since the errors were caught above; without it the buttons
    // would stay disabled and the dialog could not be closed.
    setPhase('idle')
  }

  return (
    <div className="grid gap-4">
      <CameraPicture {...camera} />
      <LivenessBox
        challenge={challenge}
        note={
          phase === 'matching'
            ? 'Matching face… Look straight into the camera.'
            : 'Anti-spoofing active. A static photo will be rejected.'
        }
        isPassed={phase === 'matching'}
        progress={phase === 'liveness' ? progress : undefined}
      />
      <div className="grid grid-cols-[auto_1fr] gap-2">
        <Button variant="outline" size="lg" disabled={isBusy} onClick={onClose}>
          Cancel
        </Button>
        <SubmitButton type="button" busy={isBusy} disabled={!camera.isReady} onClick={start}>
          {BUTTON[phase]}
        </SubmitButton>
      </div>
    </div>
  )
}
