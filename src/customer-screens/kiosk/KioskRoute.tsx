/*
 * Puts the kiosk page inside PublicTerminal, as the route's default export.
 */
import { PublicTerminal } from '@/terminal/session/PublicTerminal'
import { KioskPage } from './KioskPage'

export default function KioskRoute() {
  return (
    <PublicTerminal>
      <KioskPage />
    </PublicTerminal>
  )
}
