import { PublicTerminal } from '@/terminal/session/PublicTerminal'
import { TerminalHome } from '@/terminal/session/TerminalHome'

export default function KioskRoute() {
  return (
    <PublicTerminal>
      <TerminalHome />
    </PublicTerminal>
  )
}
