/*
 * Puts the terminal's home page behind the secure gate, and sends a device whose session has no
 * branch to the sign-in.
 */
import { Navigate } from 'react-router'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { HDCBanner } from '../pastDay/HDCBanner'
import { SecureTerminalGate } from '../signin/SecureTerminalGate'
import { readTerminalSession } from '../terminalSession'
import { TerminalHome } from './TerminalHome'

export default function TerminalHomeRoute() {
  return (
    <SecureTerminalGate>
      <SignedInOnly />
    </SecureTerminalGate>
  )
}

/**
 * A component of its own, so that the session is read only once the gate renders its children.
 */
function SignedInOnly() {
  if (!readTerminalSession()?.branch_id) return <Navigate to={TERMINAL_SIGN_IN} replace />
  return (
    <>
      <HDCBanner />
      <TerminalHome />
    </>
  )
}
