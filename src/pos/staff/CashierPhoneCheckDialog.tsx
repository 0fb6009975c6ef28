/*
 * Holds up a cashier's sign-in until a code texted to the phone has been confirmed. With a known
 * number it starts at the code step and texts at once; without one it asks for the number first.
 * Sending leads to the code step, from which the cashier can go back to change the number or have
 * another code sent. The caller decides when the dialog opens and closes, and learns the outcome
 * through `onVerified` or `onLeave`.
 */
import { Smartphone } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { maskPhone } from '@/shared/phone'
import { Button } from '@/ui/Button'
import {
  AlertDialog,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'
import { notify } from '@/ui/layers/toast'
import { PhoneCodeEntry } from './PhoneCodeEntry'
import { PhoneNumberEntry } from './PhoneNumberEntry'
import { type CheckedPerson, sendPhoneCode, verifyPhoneCode } from './phoneCheck'

interface PhoneCheckProps extends CheckedPerson {
  fullName: string
  /** The number to confirm; without one a number is added. */
  existingPhone: string | null
  /**
   * Called after the code was accepted; closing the dialog is then up to the caller.
   */
  onVerified: () => void
  /** Back to the sign-in without being signed in: one phone without a signal must not close the till to everybody. */
  onLeave: () => void
}

/** Nothing but a code that was texted to the phone leads past it. */
export function CashierPhoneCheckDialog({ open, ...check }: PhoneCheckProps & { open: boolean }) {
  // Escape is held back and no change handler is passed on, so the dialog goes only when `open`
  // does.
  return (
    <AlertDialog open={open}>
      <AlertDialogContent className="max-w-md" onEscapeKeyDown={(event) => event.preventDefault()}>
        <PhoneCheck {...check} />
      </AlertDialogContent>
    </AlertDialog>
  )
}

const ADD_NUMBER =
  'Tillora now requires every staff member to have a verified mobile number. This is a one-time setup — your manager will see your verified number on the staff list.'
const CONFIRM_NUMBER =
  'For security, Tillora asks PIN-only cashiers to confirm their mobile number once every 24 hours. We just sent you a 6-digit code.'

/**
 * `person` is what remains of the props, and identifies the cashier both when a code is sent and
 * when it is checked.
 */
function PhoneCheck({ fullName, existingPhone, onVerified, onLeave, ...person }: PhoneCheckProps) {
  const [step, setStep] = useState<'phone' | 'code'>(existingPhone ? 'code' : 'phone')
  const [phone, setPhone] = useState(existingPhone ?? '')
  // A masked form of the known number, shown until the reply to the sending brings its own.
  const [sentTo, setSentTo] = useState(existingPhone ? maskPhone(existingPhone) : '')
  const [isSending, setIsSending] = useState(false)
  const [isVerifying, setIsVerifying] = useState(false)

  async function send() {
    // One sending at a time, whether from the start, the number form or "Resend code".
    if (isSending) return
    setIsSending(true)
    try {
      // Uses the number as it stands now, so after a change of number a resend goes to the new
      // one.
      const shown = await sendPhoneCode(person, phone)
      setSentTo(shown)
      setStep('code')
      notify.success(`Code sent to ${shown}`)
    } catch (error) {
      // The step stays as it was: a new number can be corrected, and a known one tried again with
      // "Resend code".
      notify.error(failureText(error, 'Failed to send code'))
    } finally {
      setIsSending(false)
    }
  }

  async function verify(code: string) {
    if (isVerifying) return
    setIsVerifying(true)
    try {
      await verifyPhoneCode(person, code)
      notify.success('Mobile number verified — clocking you in')
      onVerified()
    } catch (error) {
      notify.error(failureText(error, 'Verification failed'))
      // Released only on failure. After success it stays set, so that no second code is checked
      // and "Back to sign-in" stays disabled until the caller closes the dialog.
      setIsVerifying(false)
    }
  }

  // An effect event sees the latest props and state, so the effect below can run once without
  // listing them.
  const sendFirst = useEffectEvent(() => {
    if (existingPhone) void send()
  })
  useEffect(() => {
    // Later, so that a development build, which mounts everything twice, texts one code.
    const timer = setTimeout(sendFirst)
    // Also drops the first text when the dialog is gone before the timer fires.
    return () => clearTimeout(timer)
  }, [])

  return (
    <>
      <AlertDialogHeader>
        <AlertDialogTitle className="flex items-center gap-2">
          <Smartphone aria-hidden className="size-5 shrink-0 text-muted-foreground" />
          {existingPhone ? 'Daily security check, ' : 'Add your mobile number, '}
          {fullName.trim().split(/\s+/)[0]}
        </AlertDialogTitle>
        <AlertDialogDescription className="text-sm">
          {existingPhone ? CONFIRM_NUMBER : ADD_NUMBER}
        </AlertDialogDescription>
      </AlertDialogHeader>
      {step === 'phone' ? (
        <PhoneNumberEntry phone={phone} onChange={setPhone} isSending={isSending} onSend={send} />
      ) : (
        <PhoneCodeEntry
          sentTo={sentTo}
          isVerifying={isVerifying}
          onVerify={verify}
          onChangeNumber={() => setStep('phone')}
        />
      )}
      <div className="flex justify-between">
        <Button variant="ghost" className="px-2" disabled={isVerifying} onClick={onLeave}>
          Back to sign-in
        </Button>
        {step === 'code' && (
          <Button variant="link" className="px-2" disabled={isSending} onClick={send}>
            {isSending ? 'Sending…' : 'Resend code'}
          </Button>
        )}
      </div>
    </>
  )
}
