import { SecureTerminalGate } from './SecureTerminalGate'
import { TerminalLogin } from './TerminalLogin'

export default function TerminalLoginRoute() {
  return (
    <SecureTerminalGate>
      <TerminalLogin />
    </SecureTerminalGate>
  )
}
