import { lazy, Suspense, useState } from 'react'
import { mayBePending } from '../queue/pendingHint'
import { SecureTerminalGate } from './SecureTerminalGate'
import { TerminalLogin } from './TerminalLogin'

const WaitingUploads = lazy(() => import('./WaitingUploads'))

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
