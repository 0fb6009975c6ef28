/*
 * Collects three descriptions of a face from the camera and hands their average to save. One
 * button leads through the stages: a liveness check where it is asked for, three captures, then
 * saving; its label and action follow from isLive and the number of samples. Each action runs
 * through during, which keeps one going at a time and turns a thrown error into a message.
 */
import { type ReactNode, useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { clearProblem, showDone, showProblem } from '../problem'
import { SubmitButton } from '../SubmitButton'
import { CameraPicture } from './CameraPicture'
import { averageOf, checkLiveness, describeFace } from './faces'
import { LivenessBox } from './LivenessBox'
import { pickChallenge } from './liveness'
import { useFaceCamera } from './useFaceCamera'

/** One look may be a bad one. */
const FACE_SAMPLES = 3

export interface EnrolledFace {
  embedding: number[]
  /**
   * The dialog offers saving just when the samples are complete, so this equals FACE_SAMPLES.
   */
  sample_count: number
}

interface FaceEnrolmentDialogProps {
  title: string
  text: ReactNode
  /** Off where somebody else sits beside the person and looks at him. */
  checksLiveness?: boolean
  save: (face: EnrolledFace) => Promise<unknown>
  success: string
  onClose: () => void
}

type Step = 'ready' | 'liveness' | 'capturing' | 'saving'

export default function FaceEnrolmentDialog({ title, text, ...enrolment }: FaceEnrolmentDialogProps) {
  return (
    <Dialog open onOpenChange={enrolment.onClose}>
      <DialogContent className="max-w-md">
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription>{text}</DialogDescription>
        </DialogHeader>
        <DialogBody>
          <Enrolment {...enrolment} />
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

function Enrolment({
  checksLiveness = false,
  save,
  success,
  onClose,
}: Omit<FaceEnrolmentDialogProps, 'title' | 'text'>) {
  const camera = useFaceCamera()
  const [step, setStep] = useState<Step>('ready')
  const [samples, setSamples] = useState<number[][]>([])
  // Without a liveness check the person counts as live from the start, and the first button is
  // already a capture.
  const [isLive, setLive] = useState(!checksLiveness)
  // The function itself is passed, so a challenge is picked on mount and not on each render.
  const [challenge, setChallenge] = useState(pickChallenge)
  const [progress, setProgress] = useState(0)
  const isBusy = step !== 'ready'
  const isComplete = samples.length === FACE_SAMPLES

  // Failures end here and are not thrown on, so the step returns to ready either way and the same
  // action can be tried again.
  async function during(next: Step, work: () => Promise<void>, fallback: string) {
    clearProblem()
    setStep(next)
    try {
      await work()
    } catch (error) {
      showProblem(failureText(error, fallback))
    }
    setStep('ready')
  }

  async function verify() {
    setProgress(0)
    // The button is disabled until the camera is ready, and the video element is mounted
    // throughout, so the ref is set by now.
    const { passed, reason } = await checkLiveness(camera.video.current!, challenge, setProgress)
    if (!passed) {
      // A failed attempt uses up its challenge; the next one starts with another pick.
      setChallenge(pickChallenge())
      throw new Error(reason)
    }
    setLive(true)
    showDone('Liveness verified — capture your samples')
  }

  async function capture() {
    const sample = await describeFace(camera.video.current!)
    if (!sample)
      throw new Error(`No face detected — centre ${checksLiveness ? 'your' : 'the'} face and try again`)
    // The samples are those of the render that was clicked. That is enough, since capturing and
    // resetting are disabled while busy. It is also why the message adds one: with one sample
    // held, the new one is announced as "Sample 2 of 3".
    setSamples([...samples, sample])
    showDone(`Sample ${samples.length + 1} of ${FACE_SAMPLES} captured`)
  }

  async function keep() {
    // Closing comes after save has succeeded; if it throws, the dialog stays open with its samples
    // and saving can be repeated.
    await save({ embedding: averageOf(samples), sample_count: samples.length })
    showDone(success)
    onClose()
  }

  function reset() {
    setSamples([])
    // Starting over includes the liveness check where one is asked for, as the new samples may
    // show somebody else.
    setLive(!checksLiveness)
    setChallenge(pickChallenge())
  }

  // Liveness comes before the count of samples. With a check required the labels run: start the
  // check, capture sample 1, 2 and 3, then save.
  const [label, act] = !isLive
    ? [
        isBusy ? 'Verifying…' : 'Start liveness check',
        () => during('liveness', verify, 'Liveness check failed'),
      ]
    : isComplete
      ? ['Save face profile', () => during('saving', keep, 'Failed to save')]
      : [`Capture sample ${samples.length + 1}`, () => during('capturing', capture, 'Capture failed')]

  return (
    <div className="grid gap-4">
      <CameraPicture {...camera} />
      {checksLiveness && (
        <LivenessBox
          challenge={challenge}
          note="Anti-spoofing prevents enrolment from a photo or screen."
          isPassed={isLive}
          progress={step === 'liveness' ? progress : undefined}
        />
      )}
      <div
        role="img"
        aria-label={`${samples.length} of ${FACE_SAMPLES} samples taken`}
        className="grid grid-cols-3 gap-1"
      >
        {Array.from({ length: FACE_SAMPLES }, (_, place) => (
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: a mark is known by nothing but its position
            key={place}
            className={cn('h-1.5 rounded-full bg-secondary', place < samples.length && 'bg-foreground')}
          />
        ))}
      </div>
      <div className="flex gap-2">
        {samples.length > 0 && (
          <Button variant="outline" size="lg" disabled={isBusy} onClick={reset}>
            Reset
          </Button>
        )}
        <SubmitButton type="button" busy={isBusy} disabled={!camera.isReady} onClick={act}>
          {label}
        </SubmitButton>
      </div>
    </div>
  )
}
