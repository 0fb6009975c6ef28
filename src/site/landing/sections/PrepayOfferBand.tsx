/*
 * Shows the prepay offer in a slim grey band with a WhatsApp link beside it, stacked on narrow
 * screens and side by side from md up.
 */
import { Band } from '../../Band'
import { CLAIMS } from '../../content/claims'
import { WHATSAPP_DEMO_LINK } from '../../operator'
import { siteButton } from '../../siteButton'
import { WhatsAppIcon } from '../../WhatsAppIcon'
import { OutsideLink } from '../OutsideLink'

export function PrepayOfferBand() {
  const offer = CLAIMS.prepayOffer.value
  // The offer's text is the only switch: emptying it removes the link as well.
  if (!offer) return null
  return (
    <Band
      tone="grey"
      className="border-y py-8 lg:py-8"
      inner="flex flex-col items-center gap-4 text-center md:flex-row md:justify-between md:text-left"
    >
      <p className="font-semibold text-lg">{offer}</p>
      <OutsideLink href={WHATSAPP_DEMO_LINK} className={siteButton('outline')}>
        <WhatsAppIcon /> WhatsApp us now
      </OutsideLink>
    </Band>
  )
}
