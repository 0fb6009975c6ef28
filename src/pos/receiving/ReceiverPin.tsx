/*
 * Asks for a PIN until findReceiver accepts one, and hands that person to onReceiver. A code typed
 * beforehand is tried once on mounting, silently; after that the field and the keypad feed the
 * same pin state. While a check runs, isChecking blocks a second one.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { PinField } from '@/device/staff/PinField'
import { PinKeypad } from '@/device/staff/PinKeypad'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { findReceiver, type Receiver } from './receiver'

interface ReceiverPinProps {
  branchId: string
  /** What was typed before this opened. Whoever may receive goods by it isn't asked again. */
  typed: string
  onReceiver: (receiver: Receiver) => void
  onCancel: () => void
}

/** No code is shorter. */
const SHORTEST_CODE = 3

export function ReceiverPin({ branchId, typed, onReceiver, onCancel }: ReceiverPinProps) {
  const [pin, setPin] = useState('')
  const [refusal, setRefusal] = useState('')
  // Starts as true when there is something to try, so the keypad is disabled from the first
  // render. "12" goes straight to the keypad, "123" is checked first.
  const [isChecking, setIsChecking] = useState(typed.length >= SHORTEST_CODE)
  const field = useRef<HTMLInputElement>(null)

  const tryTyped = useEffectEvent(async () => {
    // A failed lookup is treated like an unknown code: no refusal appears, since the person hasn't
    // entered anything here yet.
    const receiver = isChecking ? await findReceiver(branchId, typed).catch(() => null) : null
    if (receiver) onReceiver(receiver)
    else setIsChecking(false)
  })
  useEffect(() => void tryTyped(), [])

  // Typing again takes the last refusal away.
  function change(text: string) {
    setPin(text)
    setRefusal('')
  }

  async function submit() {
    if (!pin || isChecking) return
    setIsChecking(true)
    try {
      const receiver = await findReceiver(branchId, pin)
      // The finally block runs after this return too, so the PIN is cleared on success as well as
      // on refusal or failure.
      if (receiver) return onReceiver(receiver)
      setRefusal('This PIN is not authorised to receive stock')
    } catch (error) {
      setRefusal(failureText(error))
    } finally {
      setIsChecking(false)
      setPin('')
    }
    // Reached after a refusal or an error, so that the next PIN can be typed at once.
    field.current?.focus()
  }

  return (
    <section aria-label="PIN" className="mx-auto grid w-full max-w-sm gap-2 max-sm:px-4">
      <p className="text-center text-muted-foreground">Enter a PIN authorised to receive goods.</p>
      <PinField
        ref={field}
        autoFocus
        aria-label="PIN"
        value={pin}
        onChange={change}
        onSubmit={submit}
        aria-invalid={refusal ? true : undefined}
      />
      <p role="alert" className="grid min-h-8 place-content-center text-center text-destructive">
        {refusal}
      </p>
      <PinKeypad value={pin} onChange={change} disabled={isChecking} />
      <div className="grid grid-cols-2 gap-2">
        <Button variant="outline" className="h-14 text-lg" onClick={onCancel}>
          Cancel
        </Button>
        <Button className="h-14 text-lg" disabled={isChecking || !pin} onClick={submit}>
          {isChecking ? 'Checking…' : 'Continue'}
        </Button>
      </div>
    </section>
  )
}
