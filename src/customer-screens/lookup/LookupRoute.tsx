/*
 * Puts the price lookup page inside the public terminal's wrapper.
 */
import { PublicTerminal } from '@/terminal/session/PublicTerminal'
import { PriceLookupPage } from './PriceLookupPage'

export default function LookupRoute() {
  return (
    <PublicTerminal>
      <PriceLookupPage />
    </PublicTerminal>
  )
}
