/*
 * Signs a terminal in with the content of its QR code, scanned or pasted. Both ways go through
 * readQrText, which gives either credentials or a word for what is wrong. Credentials go to
 * onSignIn, and the actual sign-in is left to the parent.
 */
import { type FormEvent, useState } from 'react'
import { showProblem } from '@/auth/problem'
import { SubmitButton } from '@/auth/SubmitButton'
import { Textarea } from '@/ui/fields/Textarea'
import { QrScanner } from './QrScanner'
import type { SignInWay } from './TerminalSignInForm'
import { readQrText } from './terminalCredentials'

const STAFF_BADGE =
  'This is a staff badge QR. Please scan it at the Waiter Sign-In screen after the terminal is logged in.'

/** With the code that the back office shows for a terminal: held before the camera, or pasted as text. */
export default function QrSignIn({ busy, onSignIn }: SignInWay) {
  const [text, setText] = useState('')

  // Tells the wrong codes apart, since people may hold up anything. After these three checks only
  // credentials are left.
  function receive(scanned: string) {
    const content = readQrText(scanned)
    if (content === 'staff badge') return showProblem(STAFF_BADGE)
    if (content === 'incomplete') {
      return showProblem('Invalid QR code format. Expected terminal credentials.')
    }
    // A foreign code gets no message and no sign-in. The scanner has stopped by now, so the camera
    // must be started again.
    if (content === 'not ours') return
    onSignIn(content)
  }

  function submit(event: FormEvent) {
    // Keeps the browser from sending the form and loading the page anew.
    event.preventDefault()
    const content = readQrText(text)
    // Every verdict is a string and credentials are not, so one check covers them all. Pasted text
    // gets the same message whichever it is.
    if (typeof content === 'string') return showProblem('Invalid QR data format')
    onSignIn(content)
  }

  return (
    <div className="grid gap-4">
      <QrScanner onScanSuccess={receive} onScanError={(message) => showProblem(`Camera error: ${message}`)} />
      <p className="flex items-center gap-3 text-muted-foreground text-xs before:flex-1 before:border-border before:border-t after:flex-1 after:border-border after:border-t">
        or paste data
      </p>
      <form onSubmit={submit} className="grid gap-3">
        <Textarea
          aria-label="QR data"
          rows={2}
          spellCheck={false}
          placeholder='{"username":"terminal_tq01_t001","password":"…"}'
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
        <SubmitButton busy={busy} disabled={!text.trim()}>
          {busy ? 'Authenticating...' : 'Sign In with QR Data'}
        </SubmitButton>
      </form>
    </div>
  )
}
