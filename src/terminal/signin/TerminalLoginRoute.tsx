import { Suspense, useState } from 'react'
import { mayBePending } from '@/device/queue/pendingHint'
import { onDemand } from '@/shared/onDemand'
import { SecureTerminalGate } from './SecureTerminalGate'
import { TerminalLogin } from './TerminalLogin'

/** Loaded without anybody asking for it: its failure must not take the sign-in along. */
const WaitingUploads = onDemand(() => import('./WaitingUploads'))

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
