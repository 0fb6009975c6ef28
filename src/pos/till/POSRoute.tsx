/*
 * Draws the till as the child of the terminal's sign-in gate.
 */
import { SecureTerminalGate } from '@/terminal/signin/SecureTerminalGate'
import { POSTerminal } from './POSTerminal'

export default function POSRoute() {
  return (
    <SecureTerminalGate>
      <POSTerminal />
    </SecureTerminalGate>
  )
}
