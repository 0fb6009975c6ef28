import { Navigate } from 'react-router'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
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

const SignedInOnly = () =>
  readTerminalSession()?.branch_id ? <TerminalHome /> : <Navigate to={TERMINAL_SIGN_IN} replace />
