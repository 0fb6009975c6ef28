import { useState } from 'react'
import { sendMobileCode, verifyMobileCode } from '@/auth/mobileCode'
import { PhoneCodeStep } from '@/auth/PhoneCodeStep'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { useSave } from '@/ui/record/useSave'

interface Wanted {
  /** A new number; without it the one in the profile. */
  phone?: string
  turnOn?: boolean
}

interface Asked extends Wanted {
  sentTo: string
  answer: (isProved: boolean) => void
}

/**
 * Sends a code and waits until it was entered; false once the person has given up. `dialog` has to stand on the page.
 */
export function usePhoneProof() {
  const [asked, setAsked] = useState<Asked | null>(null)

  async function prove(wanted: Wanted): Promise<boolean> {
    const { phone } = await sendMobileCode({ phone: wanted.phone })
    return new Promise((resolve) => {
      const answer = (isProved: boolean) => {
        setAsked(null)
        resolve(isProved)
      }
      setAsked({ ...wanted, sentTo: phone || 'your phone', answer })
    })
  }

  const dialog = (
    <Dialog open={asked !== null} onOpenChange={() => asked?.answer(false)}>
      <DialogContent className="max-w-sm" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>Confirm your mobile number</DialogTitle>
        </DialogHeader>
        <DialogBody>{asked && <Code {...asked} />}</DialogBody>
      </DialogContent>
    </Dialog>
  )
  return { prove, dialog }
}

function Code({ phone, turnOn, sentTo, answer }: Asked) {
  const again = useSave(() => sendMobileCode({ phone }), { success: `Code sent to ${sentTo}` })
  return (
    <PhoneCodeStep
      sentTo={sentTo}
      sending={again.isPending}
      onResend={() => again.mutate()}
      onBack={() => answer(false)}
      backLabel="Cancel"
      verify={(code) => verifyMobileCode(code, 'Invalid code', { phone, turnOn })}
      onVerified={() => answer(true)}
    />
  )
}
