/*
 * Asks for the six-digit code sent by text message and reports the outcome to its parent through
 * callbacks. `useSentCode` has a code sent as the dialog opens, and its `phone` or `isRefused`
 * unlocks the input; `verify` then hands the digits to `enterCode`. An `ArrivalExpiredError`,
 * whether from sending or from checking, ends in `onExpired`. Other failures leave the dialog open
 * for another try.
 */
import { ShieldCheck } from 'lucide-react'
import { type FormEvent, useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import { failureText, isNoReply } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Label } from '@/ui/fields/Label'
import { OneTimeCode } from '@/ui/fields/OneTimeCode'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { ArrivalExpiredError, enterCode, textCode } from './arrival'
import { clearProblem, showDone, showProblem } from './problem'
import { SubmitButton } from './SubmitButton'

interface MfaCodeDialogProps {
  open: boolean
  /** The page was opened again, and its person may be reading the code that was sent before. */
  isResumed?: boolean
  /** Whether this browser may be spared the code for a day. */
  mayTrust?: boolean
  onSuccess: () => void
  onCancel: () => void
  /** The code comes too late: the password is asked for again. */
  onExpired: (reason: string) => void
}

export default function MfaCodeDialog({
  open,
  isResumed = false,
  mayTrust = true,
  onSuccess,
  onCancel,
  onExpired,
}: MfaCodeDialogProps) {
  // Ticked beforehand, but it counts only together with `mayTrust`; where the box is hidden,
  // `verify` sends false.
  const [trust, setTrust] = useState(true)
  const { sending, phone, isRefused, send } = useSentCode(open, isResumed, onExpired)
  const [verifying, setVerifying] = useState(false)
  const [code, setCode] = useState('')
  // Holds what is said under the field about a refused code; a request without a reply is shown by
  // `showProblem` instead.
  const [refusal, setRefusal] = useState('')
  const input = useRef<HTMLInputElement>(null)
  const refusalId = useId()
  // Where no new code was sent, the last one may still be good: it arrived late, or the page was opened again.
  const ready = (phone !== null || isRefused) && !verifying

  // A disabled input can't take the focus, so this waits for the render that enables it. It runs
  // again after a refused code, when `verifying` falls back to false and `ready` turns true once
  // more.
  useEffect(() => {
    if (ready) input.current?.focus()
  }, [ready])

  // Calls `send` without an argument, so `unlessGood` is false even on a resumed page. The focus
  // goes from the button back to the input, ready for the next code.
  function resend() {
    void send()
    input.current?.focus()
  }

  async function verify(event: FormEvent) {
    event.preventDefault()
    // Stops a short code and a second submit while the first is still being checked.
    if (code.length !== 6 || verifying) return
    setVerifying(true)
    clearProblem()
    try {
      await enterCode(code, mayTrust && trust)
      onSuccess()
    } catch (error) {
      // Returns without resetting anything, as the parent takes the dialog away: `AuthPage` goes
      // back to 'idle', which no longer renders it.
      if (error instanceof ArrivalExpiredError) return onExpired(error.message)
      if (isNoReply(error)) showProblem(error)
      else setRefusal(failureText(error))
      // Emptied after a refusal and after a missing reply alike, so the next try starts with the
      // first digit.
      setCode('')
    }
    setVerifying(false)
  }

  // When the dialog asks to be closed, that counts as cancelling and calls `onCancel`. An
  // interaction outside it is held back, so a stray tap doesn't throw the sign-in away.
  return (
    <Dialog open={open} onOpenChange={(next) => !next && onCancel()}>
      <DialogContent
        // Clear of the phone's keyboard, which covers the lower half.
        className="max-w-sm max-sm:top-(--messages) max-sm:translate-y-0"
        onInteractOutside={(event) => event.preventDefault()}
      >
        <DialogHeader className="justify-items-center px-6 pt-6 text-center sm:px-8 sm:pt-8">
          <ShieldCheck className="mb-2 size-10 text-primary max-sm:hidden" />
          <DialogTitle className="text-xl">Two-Step Verification</DialogTitle>
          <DialogDescription className="min-h-10">
            {phone
              ? `We sent a 6-digit code to ${phone}. Enter it below.`
              : isRefused
                ? 'No new code was sent. If you have one from the last few minutes, enter it below.'
                : 'Sending a verification code to your phone…'}
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="px-6 pb-6 sm:px-8">
          <form onSubmit={verify} className="grid gap-5">
            <div className="justify-self-center">
              <OneTimeCode
                ref={input}
                aria-label="6-digit code"
                aria-invalid={refusal !== ''}
                aria-describedby={refusalId}
                value={code}
                onValueChange={(digits) => {
                  setCode(digits)
                  // Only a typed digit clears the refusal. If an emptied field did so too, the
                  // message could vanish together with the wrong code, before anybody had read it.
                  if (digits) setRefusal('')
                }}
                disabled={!ready}
              />
              {/* It has its line from the start: the button below must not move under the finger. */}
              <p id={refusalId} role="alert" className="-mb-3 mt-1.5 min-h-4 text-destructive text-xs">
                {refusal}
              </p>
            </div>
            {mayTrust && (
              <Label className="font-normal">
                <Checkbox
                  checked={trust}
                  onCheckedChange={(checked) => setTrust(checked === true)}
                  disabled={verifying}
                />
                Trust this device for 24 hours (skip code on this browser)
              </Label>
            )}
            <SubmitButton busy={verifying} disabled={code.length !== 6}>
              Verify & Continue
            </SubmitButton>
            <div className="-mx-3 flex justify-between">
              <Button variant="ghost" size="sm" onClick={resend} disabled={sending}>
                {sending ? 'Sending…' : 'Resend code'}
              </Button>
              <Button variant="ghost" size="sm" onClick={onCancel}>
                Cancel & sign out
              </Button>
            </div>
          </form>
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

/** Sends one code for each opening, unless the last one is to be kept. `phone` is null until one was sent. */
function useSentCode(open: boolean, isResumed: boolean, onExpired: MfaCodeDialogProps['onExpired']) {
  // A ref and not state, because it changes at once: a second call before the next render already
  // finds it true, where `sending` would still read false.
  const running = useRef(false)
  const [sending, setSending] = useState(false)
  const [phone, setPhone] = useState<string | null>(null)
  const [isRefused, setRefused] = useState(false)

  // `unlessGood` goes to `textCode` and is true only for the first sending on a resumed page. The
  // answer's `isNew` then decides whether a sent message is announced.
  async function send(unlessGood = false) {
    if (running.current) return
    running.current = true
    setSending(true)
    // If no code had been sent so far, this locks the input again until the new attempt ends. With
    // a `phone` from an earlier sending it stays open, so an older code can still be typed
    // meanwhile.
    setRefused(false)
    clearProblem()
    try {
      const { phone, isNew } = await textCode(unlessGood)
      setPhone(phone)
      if (isNew) showDone(`Code sent to ${phone || 'your phone'}`)
    } catch (error) {
      // Leaves `running` set, so this dialog sends nothing more for an arrival that is over.
      if (error instanceof ArrivalExpiredError) return onExpired(error.message)
      // Opens the input despite the failure, for a code that came earlier.
      setRefused(true)
      showProblem(error)
    }
    running.current = false
    setSending(false)
  }

  // An effect event reads the current `isResumed` without making it a dependency, so that a change
  // of it alone sends no further code.
  const sendFirst = useEffectEvent(() => send(isResumed))
  // Sends on each change to open. Closing forgets the phone, so a reopened dialog waits for its
  // own sending before it takes digits.
  useEffect(() => {
    if (open) void sendFirst()
    else setPhone(null)
  }, [open])

  return { sending, phone, isRefused, send }
}
