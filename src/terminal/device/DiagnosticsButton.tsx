/*
 * Shows a button that carries the shell's version and opens the diagnostics dialog.
 */
import { Activity } from 'lucide-react'
import { Suspense, useEffect, useState } from 'react'
import { getDesktopDiagnostics } from '@/core/shell/desktopBridge'
import { onDemand } from '@/shared/onDemand'
import { Button } from '@/ui/Button'
import { shellVersionOf } from './terminalReport'

/**
 * Rendered only while `open` is true, so closing the dialog unmounts it and drops its local state.
 */
const DesktopDiagnosticsDialog = onDemand(() => import('./DesktopDiagnosticsDialog'))

/** For the Windows shell, whose version it names. */
export function DiagnosticsButton() {
  const [open, setOpen] = useState(false)
  const [version, setVersion] = useState<string>()
  useEffect(() => {
    // The label reads "Diagnostics / Version" until a version is known; with 1.4.0 it then ends in
    // " v1.4.0".
    getDesktopDiagnostics().then((diagnostics) => setVersion(shellVersionOf(diagnostics)))
  }, [])
  return (
    <>
      <Button variant="ghost" size="lg" className="w-full px-4" onClick={() => setOpen(true)}>
        <Activity />
        Diagnostics / Version{version && ` v${version}`}
      </Button>
      {open && (
        <Suspense>
          <DesktopDiagnosticsDialog open onOpenChange={setOpen} />
        </Suspense>
      )}
    </>
  )
}
