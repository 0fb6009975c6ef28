/*
 * Shows a branch's sandbox switch with the actions to wipe its test data or go live, to global
 * administrators only. Turning the sandbox on calls the backend directly, whereas turning it off
 * and wiping both go through a dialog that gets the matching mode. The switch follows local state,
 * which changes only after a success is reported, and the parent is told through a callback.
 */
import { useMutation } from '@tanstack/react-query'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Switch } from '@/ui/fields/Switch'
import { notify } from '@/ui/layers/toast'
import { SandboxWipeDialog, type WipeMode } from './SandboxWipeDialog'
import { setSandbox } from './sandbox'

interface BranchSandboxToggleProps {
  branchId: string
  branchName: string
  isSandbox: boolean
  /** After every change that reached the backend. */
  onChanged?: () => void
}

/** Lets the platform's operator try a live branch out, and remove what that left. */
export function BranchSandboxToggle(props: BranchSandboxToggleProps) {
  const { branchId, branchName, isSandbox, onChanged } = props
  const { isGlobalAdmin } = usePortalContext()
  // The prop is only the starting value; a caller that moves on to another branch needs a fresh
  // instance, for example by key.
  const [isOn, setIsOn] = useState(isSandbox)
  // Null keeps the dialog closed; otherwise it says which of the two actions the dialog is for.
  const [mode, setMode] = useState<WipeMode | null>(null)
  const start = useMutation({
    mutationFn: () => setSandbox(branchId, true),
    onSuccess() {
      // Set only now, so the switch stays off while the request runs and after it fails.
      setIsOn(true)
      notify.success('Branch marked as Sandbox')
      onChanged?.()
    },
    onError: (error) => notify.error(failureText(error, 'Failed to update sandbox flag')),
  })
  // Has to stand after the hooks, which React needs to run in the same order on every render.
  if (!isGlobalAdmin) return null

  return (
    <section className="grid gap-3" aria-labelledby="sandbox-heading">
      <h3 id="sandbox-heading" className="font-semibold">
        Sandbox mode
      </h3>
      <Field label="Sandbox / test mode" inline>
        {(aria) => (
          <Switch
            {...aria}
            checked={isOn}
            disabled={start.isPending}
            // A branch goes live only without its test data.
            onCheckedChange={(on) => (on ? start.mutate() : setMode('go-live'))}
          />
        )}
      </Field>
      <p className="text-muted-foreground text-xs">
        While Sandbox is on, every new sale, payment, stock movement and ticket is auto-tagged as test data
        and shown with an amber TEST badge. Real activity keeps flowing — you can wipe just the tagged rows
        anytime and the system will restore any stock the test transactions consumed.
      </p>
      <p className="text-muted-foreground text-xs">
        Live books are protected — only sandbox-tagged rows can ever be deleted from this panel.
      </p>
      {isOn ? (
        <div className="grid gap-2">
          <Button variant="outline" size="sm" onClick={() => setMode('wipe')}>
            Wipe sandbox rows only
          </Button>
          <Button size="sm" onClick={() => setMode('go-live')}>
            Go live (wipe sandbox + disable)
          </Button>
        </div>
      ) : (
        <p className="text-xs">
          This branch is live. Turn Sandbox on to run test transactions; you can wipe them at any time without
          affecting real data.
        </p>
      )}
      {mode && (
        <SandboxWipeDialog
          mode={mode}
          branchId={branchId}
          branchName={branchName}
          onLive={() => setIsOn(false)}
          onWiped={onChanged}
          onClose={() => setMode(null)}
        />
      )}
    </section>
  )
}
