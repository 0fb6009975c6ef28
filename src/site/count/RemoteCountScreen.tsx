/*
 * Opens a count sheet from a link and a PIN, then hands over to the sheet. One attempt starts on
 * mount with the PIN from the link, so a link that is enough by itself needs no typing. If that
 * fails, the message appears at the PIN field and the form tries again with what was entered. Once
 * a sheet has arrived, it replaces the form for as long as this component stays mounted.
 */
import { type FormEvent, useEffect, useState } from 'react'
import { EntryField } from '@/auth/EntryField'
import { SubmitButton } from '@/auth/SubmitButton'
import { PageHeading } from '@/ui/page/PageHeading'
import { RemoteCountSheet } from './RemoteCountSheet'
import { openRemoteSheet, type RemoteSheet } from './remoteCount'

export interface RemoteCountProps {
  token: string
  /** Links may bring it along. */
  pin: string
}

/** Somebody without an account counts on his own phone. */
export function RemoteCountScreen({ token, pin: given }: RemoteCountProps) {
  // A string, so leading zeros survive. Typing keeps digits only and at most four of them:
  // "12-345" becomes "1234".
  const [pin, setPin] = useState(given)
  const [sheet, setSheet] = useState<RemoteSheet>()
  const [busy, setBusy] = useState(false)
  const [problem, setProblem] = useState<string>()

  // Takes the PIN as an argument, because the first call uses the one given and later calls the
  // one typed.
  async function open(entered: string) {
    setBusy(true)
    // Removes the message of the last try, so it doesn't stand there while the next one runs.
    setProblem(undefined)
    try {
      setSheet(await openRemoteSheet(token, entered))
    } catch (error) {
      setProblem((error as Error).message || 'Could not open link')
    } finally {
      setBusy(false)
    }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once by itself, then by the button
  useEffect(() => void open(given), [])

  // Has to stay below the hooks, since React needs the same hooks in each render. The PIN goes
  // along because saving a line sends it again.
  if (sheet) return <RemoteCountSheet token={token} pin={pin} sheet={sheet} />

  function submit(event: FormEvent) {
    event.preventDefault()
    void open(pin)
  }
  return (
    <main className="grid min-h-svh bg-card px-4 py-8 text-card-foreground sm:place-items-center">
      <form noValidate onSubmit={submit} className="mx-auto grid w-full max-w-sm content-start gap-4">
        <PageHeading className="font-semibold text-xl">Remote Count</PageHeading>
        <p>
          You've been asked to help count stock. This page only shows product names and lets you enter counts
          — nothing else about the business is visible.
        </p>
        <EntryField
          label="PIN (if you were given one)"
          name="pin"
          inputMode="numeric"
          autoComplete="off"
          placeholder="4 digits"
          value={pin}
          error={problem}
          onValueChange={(text) => setPin(text.replace(/\D/g, '').slice(0, 4))}
          className="text-lg tabular-nums tracking-widest"
        />
        <SubmitButton busy={busy}>{busy ? 'Opening…' : 'Open Count Sheet'}</SubmitButton>
      </form>
    </main>
  )
}
