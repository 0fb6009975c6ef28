/*
 * The start page of a device that already holds its sign-in. The main button hands the stored name
 * and password to the parent, whose busy flag then locks the button and lets the sync panel
 * appear. What else is offered depends on the kind of terminal and on where the app runs: in a
 * browser, in a shell, on a desktop. Two rarer actions, contacting the manager and forgetting the
 * device, open dialogs whose code is loaded separately.
 */
import { MessageSquare, X } from 'lucide-react'
import { Suspense, useState } from 'react'
import { Link } from 'react-router'
import { AuthFrame } from '@/auth/AuthFrame'
import { SubmitButton } from '@/auth/SubmitButton'
import { useOnline } from '@/core/connectivity/useOnline'
import { isDesktop, isShellRuntime } from '@/core/shell/platform'
import { onDemand } from '@/shared/onDemand'
import { Button } from '@/ui/Button'
import { QuickActionsButton } from '../attendance/QuickActionsButton'
import { type LockedCredentials, maskLoginName } from '../credentials/lockedCredentials'
import { DiagnosticsButton } from '../device/DiagnosticsButton'
import { BootSyncPanel } from './BootSyncPanel'
import { HardwareCheckLink } from './HardwareCheckLink'
import { KeepSalesAdvice } from './KeepSalesAdvice'
import type { Credentials } from './terminalSignIn'

/**
 * The import is wrapped in a function, so the dialog's code stays out of this page's bundle until
 * onDemand asks for it.
 */
const ContactManagerDialog = onDemand(() => import('./ContactManagerDialog'))
const ForgetDeviceDialog = onDemand(() => import('./ForgetDeviceDialog'))

interface RegisteredDeviceProps {
  credentials: LockedCredentials
  /**
   * True while the parent signs in. It also blocks "Forget device", so the credentials can't be
   * dropped in the middle of it.
   */
  busy: boolean
  onSignIn: (credentials: Credentials) => void
  /**
   * Handed to the confirming dialog and not to the X button, which only opens that dialog.
   */
  onForget: () => void
}

/** One press opens the till in the morning. */
export function RegisteredDevice({ credentials, busy, onSignIn, onForget }: RegisteredDeviceProps) {
  // The terminal code is the large name on the page. Where it is empty the masked login name takes
  // its place, so the full one is not shown.
  const { username, password, terminalCode, kind } = credentials
  // Only a 'pos' terminal announces the PIN step and offers clocking in and out.
  const isTill = kind === 'pos'
  // One state for both dialogs, so they can't be open together; null means neither.
  const [dialog, setDialog] = useState<'contact' | 'forget' | null>(null)
  const close = () => setDialog(null)
  // Changes the line under the title only. Signing in stays possible without a connection.
  const online = useOnline()

  // The dialogs are mounted only while chosen, so a note typed for the manager is gone at the next
  // opening. Each has its own Suspense without a fallback, which keeps the rest of the page in
  // view while the dialog's code loads.
  return (
    <AuthFrame
      title="POS Terminal"
      text={online ? 'Registered to this device' : 'Registered to this device · works offline'}
    >
      <div className="mb-4 flex items-center justify-between gap-2">
        <div className="min-w-0">
          <p className="text-muted-foreground text-xs">Terminal</p>
          <p className="truncate font-semibold text-lg">{terminalCode || maskLoginName(username)}</p>
          <p className="truncate text-muted-foreground text-sm">{maskLoginName(username)}</p>
        </div>
        <Button
          variant="ghost"
          size="icon"
          title="Forget device"
          aria-label="Forget device"
          disabled={busy}
          onClick={() => setDialog('forget')}
        >
          <X />
        </Button>
      </div>
      <div className="grid gap-3">
        <SubmitButton
          type="button"
          autoFocus
          busy={busy}
          className="h-16 px-4"
          onClick={() => onSignIn({ username, password })}
        >
          {busy ? 'Signing in…' : isTill ? 'Sign In (Waiter PIN next)' : 'Sign In'}
        </SubmitButton>
        <BootSyncPanel busy={busy} />
        {isTill && <QuickActionsButton>Clock In / Out</QuickActionsButton>}
        <Button variant="outline" size="lg" onClick={() => setDialog('contact')}>
          <MessageSquare />
          Contact Manager
        </Button>
        {isShellRuntime ? (
          <p className="py-2 text-center text-muted-foreground text-sm">
            The Customer Admin Portal opens in a browser only, on any computer or phone.
          </p>
        ) : (
          <Button asChild variant="ghost" size="lg">
            <Link to="/auth">Customer Admin Portal</Link>
          </Button>
        )}
        {isDesktop() && <DiagnosticsButton />}
      </div>
      <KeepSalesAdvice />
      <HardwareCheckLink />

      {dialog === 'contact' && (
        <Suspense>
          <ContactManagerDialog credentials={credentials} onClose={close} />
        </Suspense>
      )}
      {dialog === 'forget' && (
        <Suspense>
          <ForgetDeviceDialog onForget={onForget} onClose={close} />
        </Suspense>
      )}
    </AuthFrame>
  )
}
