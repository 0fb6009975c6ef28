/*
 * Lays out the marketing page for groups and franchises as a stack of bands between the site's
 * header and footer. The feature cards and highlights come from the content module, while headings
 * and introductions are written in the markup. Three small components at the end of the file carry
 * the repeated pieces. The header button and the calls to action share one link constant, so the
 * contact address changes in one place.
 */
import { ArrowRight, Building2, Check, type LucideIcon, Store } from 'lucide-react'
import type { ReactNode } from 'react'
import { Band, BandHeading } from '../Band'
import { ENTERPRISE_FEATURE_CARDS, ENTERPRISE_HIGHLIGHTS } from '../content/enterprise'
import { OutsideLink } from '../landing/OutsideLink'
import { MarketingFooter } from '../MarketingFooter'
import { WHATSAPP_DEMO_LINK } from '../operator'
import { SiteHeader } from '../SiteHeader'
import { SLIDING_ARROW, siteButton } from '../siteButton'

/**
 * Uses components that are declared as constants further down. That works because they are read
 * when the page renders, after the module has finished loading; using one at the top level above
 * its declaration would throw.
 */
export function Enterprise() {
  // The class lets long words break anywhere, which keeps them from widening the page on a narrow
  // phone. The main heading shrinks for the same reason: 10vw is the smaller value below 360
  // pixels, so a screen of 320 gets 32 pixels instead of 36, given the usual root size of 16.
  return (
    <div className="wrap-anywhere">
      <SiteHeader current="/enterprise">
        <OutsideLink href={WHATSAPP_DEMO_LINK} className={siteButton('filled', 'small', 'max-sm:px-3')}>
          WhatsApp us
        </OutsideLink>
      </SiteHeader>
      <main>
        <Band
          tone="navy"
          className="bg-[radial-gradient(closest-side,hsl(var(--primary)/0.15),transparent)] lg:py-32"
          inner="grid max-w-4xl justify-items-center gap-6 text-center"
        >
          <Eyebrow icon={Building2}>Enterprise & Franchise</Eyebrow>
          <h1 className="text-balance font-bold text-[min(2.25rem,10vw)] leading-tight sm:text-5xl lg:text-6xl">
            One platform for every store, <span className="text-primary">every brand</span>.
          </h1>
          <p className="max-w-3xl text-balance text-lg text-muted-foreground">
            Groupdeck gives head-office teams control over pricing, recipes, compliance and performance across
            the whole group, with double-entry finance built in.
          </p>
          <WhatsAppCta />
        </Band>

        <Band tone="white">
          <BandHeading over="Built for Groups">Governance, oversight and rollout at scale</BandHeading>
          <ul className="grid gap-5 md:grid-cols-3">
            {ENTERPRISE_FEATURE_CARDS.map(({ icon: Icon, title, desc, details }) => (
              <li key={title} className="rounded-xl border p-6">
                <Icon aria-hidden className="size-8 text-primary" />
                <h3 className="mt-4 font-semibold text-xl">{title}</h3>
                <p className="mt-2 mb-5 text-muted-foreground">{desc}</p>
                <CheckedLines lines={details} />
              </li>
            ))}
          </ul>
        </Band>

        <Band tone="grey" inner="grid max-w-4xl justify-items-center gap-8">
          <Eyebrow icon={Store}>Franchise Groups</Eyebrow>
          <h2 className="site-heading text-balance text-center font-bold sm:text-4xl">
            Central product master, price governance, multi-brand management & royalty tracking.
          </h2>
          <CheckedLines lines={ENTERPRISE_HIGHLIGHTS} className="gap-x-8 sm:grid-cols-2" />
          <WhatsAppCta />
        </Band>

        <Band tone="navy" inner="grid max-w-3xl justify-items-center gap-6 text-center">
          <h2 className="site-heading font-bold sm:text-4xl">Built for Franchise Brands</h2>
          <p className="text-balance text-lg text-muted-foreground">
            Control pricing, recipes, compliance and performance across all your stores, with governance and
            royalty capabilities made for franchisors.
          </p>
          <WhatsAppCta />
        </Band>
      </main>
      <MarketingFooter />
    </div>
  )
}

/**
 * Stands in three bands, so its wording and look change together. The header has a smaller button
 * of its own with shorter text. The arrow is hidden from screen readers, as the words already say
 * it.
 */
const WhatsAppCta = () => (
  <OutsideLink href={WHATSAPP_DEMO_LINK} className={siteButton('filled')}>
    WhatsApp us now <ArrowRight aria-hidden className={SLIDING_ARROW} />
  </OutsideLink>
)

/**
 * The prop is renamed to Icon because JSX takes a lowercase tag for an HTML element and would not
 * draw the component. The line is a paragraph, not a heading, so it stays out of the page's
 * outline.
 */
const Eyebrow = ({ icon: Icon, children }: { icon: LucideIcon; children: ReactNode }) => (
  <p className="flex items-center gap-2 font-semibold text-primary text-sm uppercase tracking-widest">
    <Icon aria-hidden className="size-5 shrink-0" /> {children}
  </p>
)

/**
 * The text of a line is also its key, so a list must not hold the same line twice. className is
 * added after the base classes, which is how the highlights get two columns from the sm width on.
 * Its empty default keeps the word "undefined" out of the class attribute.
 */
const CheckedLines = ({ lines, className = '' }: { lines: string[]; className?: string }) => (
  <ul className={`grid gap-3 ${className}`}>
    {lines.map((line) => (
      <li key={line} className="flex gap-2.5">
        <Check aria-hidden className="mt-0.5 size-5 shrink-0 text-primary" /> {line}
      </li>
    ))}
  </ul>
)
