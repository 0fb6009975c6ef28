/*
 * Keeps its children from mounting on an Android terminal until the secure store reports that it
 * is ready; elsewhere they render at once. While the state is 'checking', an effect asks, waits
 * and asks again. A ready answer restores the credentials from the shell before the children
 * mount, and running out of patience ends in a notice. Neither 'ready' nor 'blocked' changes again
 * until the gate is mounted anew.
 */
import { ShieldAlert } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { isAndroidTerminal } from '@/core/shell/platform'
import { rehydrateFromShell } from '@/core/shell/shellCreds'
import { FULL_LOGO_URL } from '@/core/site/brand'
import { PageHeading } from '@/ui/page/PageHeading'
import { isSecureStorageReady, SECURE_STORAGE_UNAVAILABLE_MESSAGE } from '../credentials/secureStorage'

/**
 * Counted from one answer to the next question, so two checks never overlap.
 */
const ASK_EVERY_MS = 200
/** The app's store takes a moment after a cold start; one that is still not ready by then is broken. */
const PATIENCE_MS = 3_500

type State = 'checking' | 'ready' | 'blocked'

/** Shows nothing of a terminal on an Android device that can't keep its credentials safe. */
export function SecureTerminalGate({ children }: { children: ReactNode }) {
  const [state, setState] = useState<State>(isAndroidTerminal() ? 'checking' : 'ready')

  useEffect(() => {
    if (state !== 'checking') return
    let timer: ReturnType<typeof setTimeout>
    let open = true
    // Compared only after an answer, so at least one check runs, and a slow one may end past the
    // limit.
    const end = Date.now() + PATIENCE_MS
    const check = async () => {
      const ready = await isSecureStorageReady()
      if (ready) await rehydrateFromShell()
      // After unmounting, a late answer must not start a timer that the cleanup has already
      // missed.
      if (!open) return
      if (ready) setState('ready')
      else if (Date.now() >= end) setState('blocked')
      else timer = setTimeout(check, ASK_EVERY_MS)
    }
    void check()
    return () => {
      open = false
      clearTimeout(timer)
    }
  }, [state])

  if (state === 'ready') return children
  return (
    <main className="grid min-h-dvh place-content-center justify-items-center gap-4 p-6 text-center">
      <img src={FULL_LOGO_URL} alt="Tillora" width={146} height={36} />
      {state === 'checking' ? (
        <p role="status" className="animate-fade-in text-muted-foreground">
          Checking terminal security…
        </p>
      ) : (
        <div role="alert" className="grid max-w-md justify-items-center gap-3">
          <ShieldAlert aria-hidden className="size-12 text-destructive" />
          <PageHeading className="font-semibold text-2xl">Terminal security unavailable</PageHeading>
          <p>{SECURE_STORAGE_UNAVAILABLE_MESSAGE}</p>
          <p className="text-muted-foreground">Trading remains disabled to protect terminal credentials.</p>
        </div>
      )}
    </main>
  )
}
