import { Band } from '../../Band'
import { WHATSAPP_DEMO_LINK } from '../../operator'
import { siteButton } from '../../siteButton'
import { WhatsAppIcon } from '../../WhatsAppIcon'
import { OutsideLink } from '../OutsideLink'

export function PrepayOfferBand() {
  return (
    <Band
      tone="grey"
      className="border-y py-8 lg:py-8"
      inner="flex flex-col items-center gap-4 text-center md:flex-row md:justify-between md:text-left"
    >
      <p className="font-semibold text-lg">Opening soon? Prepay 24 months, get 2 months free.</p>
      <OutsideLink href={WHATSAPP_DEMO_LINK} className={siteButton('outline')}>
        <WhatsAppIcon /> WhatsApp us now
      </OutsideLink>
    </Band>
  )
}
