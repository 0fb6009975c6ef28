/*
 * Tells somebody that his address isn't confirmed yet and sends him a new link when he asks. The
 * button is disabled while a request is under way, and the outcome is shown through the shared
 * problem and done messages.
 */
import { useState } from 'react'
import { callServerFunction } from '@/core/serverFunctions'
import { Button } from '@/ui/Button'
import { Alert } from '@/ui/page/Alert'
import { showDone, showProblem } from '../problem'

/** For whoever signs in before he has opened the link in his mail. */
export function UnconfirmedAddress({ email }: { email: string }) {
  const [isSending, setIsSending] = useState(false)

  async function sendAgain() {
    setIsSending(true)
    try {
      await callServerFunction('confirm-email', { email }, { fallback: 'The link could not be sent' })
      showDone(`A new link was sent to ${email}`)
    } catch (error) {
      showProblem(error)
    }
    // Reached after a failure too, since the catch doesn't rethrow, so the person can try again.
    setIsSending(false)
  }

  return (
    <Alert
      variant="warning"
      title="Confirm your email address first"
      className="mb-4"
      actions={
        <Button variant="outline" size="sm" disabled={isSending} onClick={sendAgain}>
          Send the link again
        </Button>
      }
    >
      Open the link that we sent to {email}.
    </Alert>
  )
}
