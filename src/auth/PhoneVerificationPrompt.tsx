/*
 * Looks up the signed-in person's stored number and opens a dialog if it isn't in a usable format.
 * `sentTo` chooses the step: null shows the number field, anything else the code field. `send`
 * serves both, for the first code and for a repeated one, and `finish` closes the dialog after a
 * good code.
 */
import { Smartphone } from 'lucide-react'
import { type FormEvent, useEffect, useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { useAuth } from '@/core/session/AuthProvider'
import { failureText } from '@/shared/failures/failures'
import { isE164Phone, normalizePhoneE164 } from '@/shared/phone'
import {
  AlertDialog,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'
import { notify } from '@/ui/layers/toast'
import { sendMobileCode } from './mobileCode'
import { PhoneCodeStep } from './PhoneCodeStep'
import { PhoneNumberStep } from './PhoneNumberStep'
import { clearProblem, showDone, showProblem } from './problem'

/** Asks a signed-in person without a usable mobile number for one, until they have entered a code sent to it. */
export function PhoneVerificationPrompt() {
  const userId = useAuth().user?.id
  // Nobody's number and code are left over when somebody else signs in.
  return userId ? <Prompt key={userId} userId={userId} /> : null
}

function Prompt({ userId }: { userId: string }) {
  const [open, setOpen] = useState(false)
  const [number, setNumber] = useState('')
  const [sentTo, setSentTo] = useState<string | null>(null)
  const [sending, setSending] = useState(false)

  // The answer may come after the prompt has gone, for instance after a sign-out; `current` makes
  // sure that it is then ignored.
  useEffect(() => {
    let current = true
    void needsNumber(userId).then((needed) => current && setOpen(needed))
    return () => {
      current = false
    }
  }, [userId])

  // The number form passes its submit event, which must be stopped from reloading the page;
  // "Resend code" passes none.
  async function send(event?: FormEvent) {
    event?.preventDefault()
    const phone = normalizePhoneE164(number)
    if (!isE164Phone(phone)) {
      showProblem('Enter your number in local (0791234567) or international (+27791234567) format')
      return
    }
    // Shows the person the normalised number, and keeps it for a resend or for coming back to
    // change it.
    setNumber(phone)
    setSending(true)
    clearProblem()
    try {
      // Saving comes first: `sendMobileCode` is given no number, and a failed save ends here
      // before any code is sent.
      await savePhone(userId, phone)
      const shown = (await sendMobileCode()).phone || number
      // Moves on to the code step only after the sending has succeeded. After a failure `sentTo`
      // keeps its value, so the person stays at the step where they were.
      setSentTo(shown)
      showDone(`Code sent to ${shown}`)
    } catch (error) {
      showProblem(failureText(error, 'Failed to send code'))
    }
    setSending(false)
  }

  function finish() {
    notify.success('Mobile number verified — thanks!')
    // Tells listeners elsewhere in the window about the change; this component hands them no data,
    // only the event.
    window.dispatchEvent(new Event('profile:updated'))
    setOpen(false)
  }

  // There is no `onOpenChange`, and Escape is held back, so an open prompt goes away through
  // `finish` and not by being dismissed.
  return (
    <AlertDialog open={open}>
      <AlertDialogContent
        className="max-w-sm gap-5 rounded-lg bg-card max-sm:top-(--messages) max-sm:w-[calc(100%-2rem)] max-sm:translate-y-0"
        onEscapeKeyDown={(event) => event.preventDefault()}
        // The step focuses its own field.
        onOpenAutoFocus={(event) => event.preventDefault()}
      >
        <AlertDialogHeader>
          <Smartphone className="size-8 text-primary max-sm:self-center" />
          <AlertDialogTitle>Add your mobile number</AlertDialogTitle>
          <AlertDialogDescription>
            A verified mobile number is required for two-step sign-in, password recovery, and security alerts.
            This is a one-time setup.
          </AlertDialogDescription>
        </AlertDialogHeader>
        {sentTo === null ? (
          <PhoneNumberStep number={number} onNumberChange={setNumber} sending={sending} onSend={send} />
        ) : (
          <PhoneCodeStep
            sentTo={sentTo}
            sending={sending}
            onResend={() => send()}
            onBack={() => setSentTo(null)}
            onVerified={finish}
          />
        )}
      </AlertDialogContent>
    </AlertDialog>
  )
}

/** A profile that can't be read is no reason to stop somebody's work. */
async function needsNumber(userId: string): Promise<boolean> {
  // The client returns a failed query as `error` instead of throwing it; the result is then false
  // and the prompt stays closed.
  const { data, error } = await backendClient.from('profiles').select('phone').eq('id', userId).maybeSingle()
  return !error && !isE164Phone(data?.phone)
}

async function savePhone(userId: string, phone: string): Promise<void> {
  // An update that matches no row isn't an error for the database. Selecting the ids of the
  // changed rows reveals it: an empty list means that nothing was saved, and without this check a
  // code would be requested all the same.
  const { data, error } = await backendClient.from('profiles').update({ phone }).eq('id', userId).select('id')
  if (error) throw error
  if (!data.length) throw new Error('Your number could not be saved. Please ask your administrator.')
}
