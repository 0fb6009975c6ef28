/*
 * Presents the beta offer as a navy card, with the pitch on one side and a ticked list of its
 * points on the other. The points come from CLAIMS.betaOffer, and that list is also the switch for
 * the whole band. The button is a plain link to #contact, the id that ContactSection carries, so
 * that section has to be on the same page for it to lead anywhere.
 */
import { ArrowRight, Check, Sparkles } from 'lucide-react'
import { Band } from '../../Band'
import { CLAIMS } from '../../content/claims'
import { SLIDING_ARROW, siteButton } from '../../siteButton'

export function BetaOfferSection() {
  const points = CLAIMS.betaOffer.value
  // An empty list takes the heading and the button away too; ContactSection drops its beta choice
  // by the same test.
  if (points.length === 0) return null
  return (
    <Band tone="navy">
      <div className="grid items-center gap-8 rounded-2xl border border-primary/40 bg-primary/10 p-6 sm:p-10 md:grid-cols-[1.1fr_0.9fr]">
        <div>
          <p className="inline-flex items-center gap-2 rounded-full bg-primary px-3.5 py-1 font-semibold text-primary-foreground text-sm">
            <Sparkles aria-hidden className="size-4 shrink-0" /> Beta Testing Offer
          </p>
          <h2 className="mt-5 text-balance site-heading font-bold sm:text-4xl">
            10 customers get Tillora free for 1 year
          </h2>
          <p className="my-5 text-lg text-muted-foreground">
            We invite South African operators into a limited beta. Run your business on Tillora, tell us what
            works and what doesn’t, and shape the next generation of restaurant, retail and franchise
            point-of-sale software.
          </p>
          <a href="#contact" className={siteButton('filled')}>
            Apply for Beta Access <ArrowRight aria-hidden className={SLIDING_ARROW} />
          </a>
        </div>
        <ul className="grid gap-3">
          {points.map((point) => (
            <li key={point} className="flex items-center gap-3 rounded-lg bg-foreground/7 px-4 py-3.5">
              <Check aria-hidden className="size-5 shrink-0 text-primary" /> {point}
            </li>
          ))}
        </ul>
      </div>
    </Band>
  )
}
