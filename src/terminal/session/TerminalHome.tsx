/*
 * Shows the state of a signed-in terminal as a list of facts, with a button to synchronise below
 * it. Everything comes from `usePOSSession`, and nothing is fetched or changed here. The session
 * may be absent: the terminal's code then stays blank and the button is left out, while the other
 * rows still show.
 */
import type { ReactNode } from 'react'
import { AuthFrame } from '@/auth/AuthFrame'
import { Badge } from '@/ui/Badge'
import { useTillDensity } from '@/ui/density'
import { CompleteSyncButton } from '../sync/CompleteSyncButton'
import { usePOSSession } from './usePOSSession'

/** Which terminal this device is, and how it fares. */
export function TerminalHome() {
  useTillDensity()
  const { session, displayName, customerBranding, receiptPrinters, offlineStatus } = usePOSSession()
  const { isOnline, pendingSales } = offlineStatus

  return (
    <AuthFrame
      title={displayName}
      text={customerBranding?.business_display_name || customerBranding?.name || ''}
    >
      <dl className="divide-y rounded-md border">
        <Fact name="Terminal">{session?.terminal_code}</Fact>
        <Fact name="Connection">
          <Badge variant={isOnline ? 'success' : 'warning'}>{isOnline ? 'Online' : 'Offline'}</Badge>
        </Fact>
        <Fact name="Waiting to be sent">{pendingSales === 0 ? 'Nothing' : pendingSales}</Fact>
        <Fact name="Signed in">{signedInText(session?.logged_in_at, session?.offline_login)}</Fact>
        <Fact name="Receipt printers">
          {receiptPrinters.length > 0 ? receiptPrinters.map(({ name }) => name).join(', ') : 'None set up'}
        </Fact>
      </dl>
      <div className="mt-6 grid gap-3">{session && <CompleteSyncButton session={session} />}</div>
    </AuthFrame>
  )
}

/**
 * The name keeps its place on the left; `min-w-0` lets a long value, such as many printer names,
 * shrink and wrap instead of pushing the row wider.
 */
function Fact({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div className="flex min-h-12 items-center justify-between gap-4 px-4 py-2">
      <dt className="text-muted-foreground text-sm">{name}</dt>
      <dd className="min-w-0 text-right font-medium">{children}</dd>
    </div>
  )
}

/**
 * Without a time the answer is a plain `Yes`, even for an offline sign-in. Otherwise it is
 * weekday, hour and minute in the device's own time zone.
 */
function signedInText(at: string | undefined, offline = false): string {
  if (!at) return 'Yes'
  const time = new Intl.DateTimeFormat('en-ZA', {
    weekday: 'short',
    hour: '2-digit',
    minute: '2-digit',
    hour12: false,
  }).format(new Date(at))
  return offline ? `${time}, without a connection` : time
}
