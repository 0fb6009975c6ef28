/*
 * The button loads the panel at the first click and afterwards only opens and closes it.
 */
import { RefreshCw } from 'lucide-react'
import { lazy, Suspense, useState } from 'react'
import { Button } from '@/ui/Button'
import type { TerminalSession } from '../terminalSession'

/**
 * The module has a named export, while lazy() wants a default one, hence the mapping.
 */
const CompleteSyncPanel = lazy(() =>
  import('./CompleteSyncPanel').then(({ CompleteSyncPanel }) => ({ default: CompleteSyncPanel })),
)

/** Opens the sync centre, which is fetched then. */
export function CompleteSyncButton({ session }: { session: TerminalSession }) {
  // Never set back: the panel stays mounted after closing, and the next click needs only `open`.
  // Nothing is shown while its code loads.
  const [opened, setOpened] = useState(false)
  const [open, setOpen] = useState(false)
  return (
    <>
      <Button
        variant="outline"
        size="lg"
        onClick={() => {
          setOpened(true)
          setOpen(true)
        }}
      >
        <RefreshCw />
        Complete Sync
      </Button>
      {opened && (
        <Suspense fallback={null}>
          <CompleteSyncPanel
            open={open}
            onOpenChange={setOpen}
            branchId={session.branch_id}
            tenantId={session.customer_id}
            terminalCode={session.terminal_code}
          />
        </Suspense>
      )}
    </>
  )
}
