/*
 * Asks for a manager's PIN and tells whoever opened it who approved. The outer component draws the
 * frame and places the focus, while PinRequest keeps the PIN, the last refusal and whether a
 * decision is pending. Keyboard, keypad and button all end in the same change and submit.
 * decideOnPin judges the PIN: approval goes to onAuthorized and closes the dialog, refusal goes to
 * onDenied and leaves it open for another try.
 */
import { CircleAlert, ShieldCheck } from 'lucide-react'
import { type ReactNode, useEffect, useId, useLayoutEffect, useRef, useState } from 'react'
import type { PartialPlace } from '@/core/place'
import { Button } from '@/ui/Button'
import { Label } from '@/ui/fields/Label'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { readTerminalSession } from '../terminalSession'
import {
  type Approver,
  decideOnPin,
  NOT_OFFLINE,
  type OverrideRequest,
  resolveTerminalContext,
} from './managerOverride'
import { PinField } from './PinField'
import { PinKeypad } from './PinKeypad'
import { PinRefusal } from './PinRefusal'
import { syncOfflineWaiterRoster } from './syncRoster'

/**
 * Cancelling calls neither onAuthorized nor onDenied. onDenied can come several times in one
 * opening, once for a refused PIN, but not for the missing line that is shown at the start.
 */
interface ManagerOverrideProps extends OverrideRequest {
  open: boolean
  onOpenChange: (open: boolean) => void
  onAuthorized: (approver: Approver) => void
  onDenied?: (message: string) => void
  title?: ReactNode
  description?: ReactNode
  /** What the PIN does. */
  action?: string
}

/** A manager allows what the cashier may not do. Whoever opens it carries out the action with the approver's id. */
export function ManagerOverrideDialog({
  open,
  onOpenChange,
  title = 'Manager Override Required',
  description = 'Enter a manager PIN to authorize this action.',
  ...request
}: ManagerOverrideProps) {
  // Made here because two places need it: the dialog focuses the field on opening, and PinRequest
  // returns to it after a refusal.
  const field = useRef<HTMLInputElement>(null)
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        className="max-w-md"
        onInteractOutside={(event) => event.preventDefault()}
        onOpenAutoFocus={(event) => {
          // Stops the dialog from choosing the first focus itself, so that typing reaches the PIN
          // field at once.
          event.preventDefault()
          field.current?.focus()
        }}
      >
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <ShieldCheck aria-hidden className="size-5 shrink-0 text-muted-foreground" />
            {title}
          </DialogTitle>
          <DialogDescription>{description}</DialogDescription>
        </DialogHeader>
        <PinRequest open={open} onClose={() => onOpenChange(false)} field={field} {...request} />
      </DialogContent>
    </Dialog>
  )
}

interface PinRequestProps
  extends OverrideRequest,
    Pick<ManagerOverrideProps, 'onAuthorized' | 'onDenied' | 'action'> {
  open: boolean
  onClose: () => void
  field: React.RefObject<HTMLInputElement | null>
}

/**
 * What remains in guard is the permission and onlineOnly, which go to decideOnPin as they came.
 */
function PinRequest({
  open,
  onClose,
  field,
  onAuthorized,
  onDenied,
  action = 'Authorize',
  branchId,
  tenantId,
  ...guard
}: PinRequestProps) {
  const id = useId()
  const [pin, setPin] = useState('')
  // Nobody needs to fetch a manager to hear that there is no line.
  const [refusal, setRefusal] = useState<{ error: string; advice?: string; lockedUntil?: number } | null>(
    guard.onlineOnly && !navigator.onLine ? NOT_OFFLINE : null,
  )
  const [verifying, setVerifying] = useState(false)
  useFreshRoster({ branchId, tenantId })

  // An answer that comes after "Cancel" allows nothing, also when the dialog has been opened again since.
  const request = useRef<object>(null)
  // An opening is known by the identity of its object. Submit under A, cancel, and the ref is
  // null; open again and it holds B, so the answer for A matches neither. A layout effect swaps it
  // in the same commit that opens or closes the dialog.
  useLayoutEffect(() => {
    if (!open) return
    request.current = {}
    return () => {
      request.current = null
    }
  }, [open])

  function change(value: string) {
    setPin(value)
    // The refusal spoke of the PIN as it was before this key.
    setRefusal(null)
  }

  async function submit() {
    // Enter in the field gets here without the button, so the button's disabled state is not
    // enough to stop a second request or an empty PIN.
    if (verifying || !open || !pin.trim()) return
    const asked = request.current
    setVerifying(true)
    setRefusal(null)
    // A failure is turned into a refusal, so that the wait below still ends and the cashier can
    // try again.
    const decision = await decideOnPin({ pin, branchId, tenantId, ...guard }).catch((error) => {
      console.error('Manager override error:', error)
      return { ok: false as const, error: (error as Error).message || 'Verification failed' }
    })
    // Must stay ahead of the callbacks and the toast: a late answer leaves no trace, whether it
    // approves or refuses.
    if (asked !== request.current) return
    setVerifying(false)
    if (decision.ok) {
      const { fullName, level } = decision.approver
      const how = decision.offline ? 'Override authorized offline by' : 'Override authorized by'
      notify.success(`${how} ${fullName ?? 'Manager'}${level ? ` (${level})` : ''}`)
      // The approver is handed over before closing, so the opener has him by the time
      // onOpenChange(false) arrives.
      onAuthorized(decision.approver)
      onClose()
    } else {
      setRefusal(decision)
      // Not through change, which would wipe out the refusal that was just set.
      setPin('')
      field.current?.focus()
      onDenied?.(decision.error)
    }
  }

  return (
    <>
      <DialogBody className="grid gap-3">
        <div className="grid gap-1.5">
          <Label htmlFor={id}>Manager PIN</Label>
          <PinField
            ref={field}
            id={id}
            placeholder="Enter PIN..."
            value={pin}
            onChange={change}
            onSubmit={submit}
            disabled={verifying}
            aria-invalid={refusal ? true : undefined}
            aria-describedby={`${id}-refusal`}
          />
          {/* Keeps its place while it is empty, so that no key moves under a finger. */}
          <div id={`${id}-refusal`} role="alert" className="flex min-h-15 gap-2 text-destructive text-sm">
            {refusal && (
              <>
                <CircleAlert aria-hidden className="mt-0.5 size-4 shrink-0" />
                <p>
                  <PinRefusal text={refusal.error} lockedUntil={refusal.lockedUntil} />{' '}
                  <span className="text-foreground">{refusal.advice}</span>
                </p>
              </>
            )}
          </div>
        </div>
        <PinKeypad value={pin} onChange={change} disabled={verifying} />
      </DialogBody>
      <DialogFooter className="grid grid-cols-2 sm:grid">
        <Button variant="outline" size="lg" onClick={onClose}>
          Cancel
        </Button>
        <Button size="lg" disabled={verifying || !pin.trim()} onClick={submit}>
          {verifying ? 'Verifying...' : action}
        </Button>
      </DialogFooter>
    </>
  )
}

/** Whoever lost his rights must lose them here too before the line is gone. Only a till keeps a roster. */
function useFreshRoster({ branchId, tenantId }: PartialPlace) {
  useEffect(() => {
    const place = resolveTerminalContext({ branchId, tenantId })
    // Without a line or a till session nothing is fetched. A failed sync stays silent, since a PIN
    // can still be judged without it.
    if (!navigator.onLine || !readTerminalSession()) return
    syncOfflineWaiterRoster(place.branchId, place.tenantId).catch(() => {})
  }, [branchId, tenantId])
}
