/*
 * Three screens stand in for the till when nobody is signed in, when there is no terminal session,
 * or when the account lacks the permission. Each fills a GateFrame with its reason and at least
 * one way on, and TillGate decides which of them is drawn. None changes the till's state by
 * itself: they navigate, or have the permissions read again and leave it to TillGate to draw
 * something else. BackToDashboard is shared with the screen of a locked terminal, so its way out
 * has to suit a till with a branch as well as one without.
 */
import { useQueryClient } from '@tanstack/react-query'
import { KeyRound, MonitorOff, ShieldAlert } from 'lucide-react'
import { useState } from 'react'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { Button } from '@/ui/Button'
import { useTill } from '../useTill'
import { requestDashboardExit } from './exits'
import { GateFrame } from './GateFrame'

export function BackToDashboard() {
  const till = useTill()
  const leave = () => {
    // Read at the tap and not while drawing, so the choice follows the place as it is then.
    const { userId, session } = till.read().place
    // Without a branch there is no terminal to leave, nor anybody who could check a PIN.
    if (userId && session?.branch_id) void requestDashboardExit(till)
    else till.goTo('/dashboard')
  }
  return (
    <Button variant="outline" size="lg" onClick={leave}>
      Back to Dashboard
    </Button>
  )
}

export function SignInNeeded() {
  const till = useTill()
  return (
    <GateFrame
      icon={KeyRound}
      title="Authentication Required"
      text="Please sign in to your account before accessing the POS terminal."
    >
      <Button size="lg" onClick={() => till.goTo(`/auth?returnTo=${TERMINAL_SIGN_IN}`)}>
        Sign In
      </Button>
    </GateFrame>
  )
}

export function TerminalNeeded() {
  const till = useTill()
  return (
    <GateFrame
      icon={MonitorOff}
      title="No Terminal Session"
      text="The POS requires an active terminal session. Please log in via the Terminal Login page, or go back to the dashboard."
    >
      <Button size="lg" onClick={() => till.goTo(TERMINAL_SIGN_IN)}>
        Terminal Login
      </Button>
      <BackToDashboard />
    </GateFrame>
  )
}

/** The new answer takes a moment to reach the till. */
const SHOWN_AFTER_MS = 1500

export function AccessDenied() {
  const queryClient = useQueryClient()
  const [isRefreshing, setRefreshing] = useState(false)
  async function refresh() {
    setRefreshing(true)
    // Matches each cached query whose key begins with this word and waits for those in use to be
    // fetched again. A failed fetch does not reject here, so the button still comes back.
    await queryClient.invalidateQueries({ queryKey: ['user-permissions-bulk'] })
    // The third argument is handed to setRefreshing, so this sets false. If the fetch takes 400
    // ms, the button can be pressed again after about 1900 ms.
    setTimeout(setRefreshing, SHOWN_AFTER_MS, false)
  }
  return (
    <GateFrame
      icon={ShieldAlert}
      title="Access Denied"
      text={
        <p>
          You do not have permission to access the POS terminal. Please contact your administrator to enable{' '}
          <strong className="text-foreground">Access POS</strong> permission for your account.
        </p>
      }
    >
      <Button size="lg" disabled={isRefreshing} onClick={refresh}>
        {isRefreshing ? 'Refreshing…' : 'Retry / Refresh Permissions'}
      </Button>
      <BackToDashboard />
    </GateFrame>
  )
}
