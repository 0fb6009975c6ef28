import { lazy, Suspense, useState } from 'react'
import { mayBePending } from '../queue/pendingHint'
import { SecureTerminalGate } from './SecureTerminalGate'
import { TerminalLogin } from './TerminalLogin'

/** Loaded without anybody asking for it, so its failure must not take the sign-in along. */
const WaitingUploads = lazy(() =>
  import('./WaitingUploads').catch((error) => {
    console.warn('[terminalLogin] what waits is sent after the sign-in:', error)
    return { default: () => null }
  }),
)

export default function TerminalLoginRoute() {
  const [isPending] = useState(mayBePending)
  return (
    <SecureTerminalGate>
      <TerminalLogin />
      {isPending && (
        <Suspense>
          <WaitingUploads />
        </Suspense>
      )}
    </SecureTerminalGate>
  )
}
