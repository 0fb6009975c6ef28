/*
 * Looks a member up by his mobile number, typed on a number pad of its own. The pad and the input
 * field fill the same text; submitting sends it to the till and hands the answer to onDone, with
 * null for a number that is not known. After a failure the form stays, so he can try again or
 * skip.
 */
import { Delete } from 'lucide-react'
import { useState } from 'react'
import { clearProblem, showProblem } from '@/auth/problem'
import { askAtTill } from '@/device/terminalProxy'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import { notify } from '@/ui/layers/toast'
import { KeypadKey } from '@/ui/touch/KeypadKey'
import type { KioskPatron } from './kioskOrder'

/**
 * Counts characters, a plus sign included, so "+12345" is just long enough.
 */
const SHORTEST_NUMBER = 6
/**
 * With the backspace key behind them these eleven fill four rows of three.
 */
const KEYS = ['1', '2', '3', '4', '5', '6', '7', '8', '9', '+', '0']

interface MemberSignInProps {
  branchId: string
  onSkip: () => void
  onDone: (member: KioskPatron | null) => void
}

export function MemberSignIn({ branchId, onSkip, onDone }: MemberSignInProps) {
  // Kept as text, so leading zeros and the plus sign survive. The keys build on the value before
  // them, so quick presses are not lost between two renders.
  const [phone, setPhone] = useState('')
  const [isChecking, setChecking] = useState(false)
  // Cleans what is typed or pasted into the field: "+1 (23) 4-5" becomes "+12345". The pad needs
  // no cleaning, as its keys hold only such characters.
  const type = (text: string) => setPhone(text.replace(/[^\d+]/g, ''))

  async function signIn() {
    // A second submit while the first is on its way is dropped.
    if (isChecking) return
    // Nothing is sent for a number that is too short; the guest only sees the message.
    if (phone.length < SHORTEST_NUMBER) return showProblem('Enter a valid phone number')
    // Takes away the message of an earlier try before the next one starts.
    clearProblem()
    setChecking(true)
    try {
      const { member } = await askAtTill('greet_member', branchId, { phone })
      if (member) notify.success(`Welcome back ${member.firstName}`)
      else notify('Not a member yet — continuing as guest')
      onDone(member)
    } catch (error) {
      showProblem(failureText(error, 'Sign-in failed'))
      // Only a failure frees the button again. After an answer it stays locked, as onDone moves
      // the guest on.
      setChecking(false)
    }
  }

  return (
    <form
      className="mx-auto grid w-full max-w-md gap-3"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew, and the
        // order would be gone.
        event.preventDefault()
        void signIn()
      }}
    >
      <Input
        autoFocus
        type="tel"
        autoComplete="off"
        // The device's own keyboard would cover the page.
        inputMode="none"
        aria-label="Mobile number"
        placeholder="Mobile number"
        className="h-16 text-center font-semibold text-2xl tabular-nums"
        value={phone}
        onValueChange={type}
      />
      <div data-rollover className="grid grid-cols-3 gap-2">
        {KEYS.map((key) => (
          <KeypadKey key={key} className="low:h-13" onPress={() => setPhone((before) => before + key)}>
            {key}
          </KeypadKey>
        ))}
        <KeypadKey
          className="low:h-13"
          aria-label="Backspace"
          onPress={() => setPhone((before) => before.slice(0, -1))}
        >
          <Delete />
        </KeypadKey>
      </div>
      <div className="grid grid-cols-2 gap-2">
        <Button
          variant="outline"
          className="h-16 text-lg"
          onClick={() => {
            // It would follow him to the menu, and lie over its buttons.
            clearProblem()
            onSkip()
          }}
        >
          Skip
        </Button>
        <Button type="submit" className="h-16 text-lg" disabled={isChecking}>
          {isChecking ? 'Checking…' : 'Continue'}
        </Button>
      </div>
    </form>
  )
}
