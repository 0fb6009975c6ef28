/*
 * Puts the main claim, the starting price and the contact and demo buttons beside TillPicture,
 * over a darkened photo. The price comes from the price list, with a fixed figure in its place
 * while there is none. Venues, price terms and figures come from CLAIMS, and the layout copes with
 * each of them being empty. The demo buttons depend on the callbacks handed in, while the WhatsApp
 * link is there in any case.
 */
import { ArrowRight, Compass, Play } from 'lucide-react'
import type { CSSProperties } from 'react'
import { heroDarkRestaurantUrl } from '@/core/site/brand'
import { Band } from '../../Band'
import { CLAIMS } from '../../content/claims'
import { WHATSAPP_DEMO_LINK } from '../../operator'
import { startingPrice, usePriceList } from '../../priceList'
import { SLIDING_ARROW, siteButton } from '../../siteButton'
import { WhatsAppIcon } from '../../WhatsAppIcon'
import { OutsideLink } from '../OutsideLink'
import { TillPicture } from '../TillPicture'

/**
 * Each callback brings its own button, and leaving it out takes the button away: onDemoOpen is
 * "Take the tour", onWatchDemo is "Watch the demo".
 */
interface HeroSectionProps {
  onDemoOpen?: () => void
  onWatchDemo?: () => void
}

/** Until the list has been read. */
const USUAL_STARTING_PRICE = 699

/**
 * The class names are written out whole because Tailwind finds them by scanning the source; put
 * together from pieces they would get no styles. They are also the keys, so no two may be the
 * same.
 */
const AVATARS = ['from-sky-400 to-blue-700', 'from-amber-300 to-rose-500', 'from-emerald-300 to-teal-700']

export function HeroSection({ onDemoOpen, onWatchDemo }: HeroSectionProps) {
  // A list that hasn't come yet counts as empty, and when startingPrice gives nothing for it the
  // page says R699. The ?? would keep a price of 0, which || would replace.
  const price = startingPrice(usePriceList() ?? []) ?? USUAL_STARTING_PRICE
  // Empty price terms leave a full stop after "excl. VAT", so terms that are set must bring their
  // own space or punctuation. In the figures the dt comes first in the markup, as a dl wants it,
  // and flex-col-reverse shows the value above its label.
  return (
    <Band
      tone="navy"
      className="relative isolate overflow-hidden py-10 sm:py-14 lg:py-20"
      inner="grid items-center gap-12 lg:grid-cols-12"
    >
      <Background />
      <div className="arrives lg:col-span-7">
        <p className="inline-flex max-w-full items-center gap-2 rounded-full border border-foreground/20 px-3.5 py-1.5 text-sm">
          <span
            aria-hidden
            className="size-2 shrink-0 animate-pulse rounded-full bg-primary motion-reduce:animate-none"
          />
          Restaurant • Retail • Franchise • Compliance
        </p>
        <h1 className="mt-5 font-bold text-[min(2.25rem,10vw)] leading-tight sm:text-5xl lg:text-6xl">
          The Enterprise OS <span className="block text-primary">Engineered to Scale.</span>
        </h1>
        <p className="mt-5 max-w-2xl text-lg text-muted-foreground">
          South Africa’s most complete point-of-sale platform: front of house, stock, serial and batch
          traceability and a double-entry ledger in one system.
          <span className="mt-2 block text-foreground">
            From <strong className="text-primary">R{price}/m excl. VAT</strong>
            {CLAIMS.priceTerms.value || '.'}
          </span>
        </p>
        <div className="mt-7 flex flex-wrap items-center gap-3">
          <OutsideLink href={WHATSAPP_DEMO_LINK} className={siteButton('filled')}>
            <WhatsAppIcon /> Chat to Sales <ArrowRight aria-hidden className={SLIDING_ARROW} />
          </OutsideLink>
          {onWatchDemo && (
            <button type="button" onClick={onWatchDemo} className={siteButton('outline')}>
              <Play aria-hidden /> Watch the demo
            </button>
          )}
          {onDemoOpen && (
            <button type="button" onClick={onDemoOpen} className={siteButton('outline')}>
              <Compass aria-hidden /> Take the tour
            </button>
          )}
          {CLAIMS.venues.value && (
            <div className="flex items-center gap-3 text-sm max-xl:hidden">
              <span aria-hidden className="flex -space-x-2">
                {AVATARS.map((colours) => (
                  <span
                    key={colours}
                    className={`size-8 rounded-full border-2 border-background bg-linear-to-br ${colours}`}
                  />
                ))}
              </span>
              <p>
                {CLAIMS.venues.value}
                <span className="block text-muted-foreground">Across South Africa</span>
              </p>
            </div>
          )}
        </div>
        {CLAIMS.heroFigures.value.length > 0 && (
          <dl className="mt-9 grid grid-cols-2 gap-x-4 gap-y-6 border-foreground/15 border-t pt-7 md:grid-cols-4">
            {CLAIMS.heroFigures.value.map(({ label, value }) => (
              <div key={label} className="flex flex-col-reverse">
                <dt className="text-muted-foreground text-sm">{label}</dt>
                <dd className="font-bold text-3xl tabular-nums">
                  <Counted>{value}</Counted>
                </dd>
              </div>
            ))}
          </dl>
        )}
      </div>
      <TillPicture />
    </Band>
  )
}

/** Counts up to a figure such as "500+" while the page arrives. The figure itself stands there from the beginning. */
function Counted({ children }: { children: string }) {
  // "500+" gives 500 and "+"; "99.9%" gives 99 and "%", with the decimals left out of the count.
  // "5+", "24/7" and "1,000+" don't match: exec then returns null, and the empty list leaves whole
  // undefined.
  const [, whole, unit] = /^(\d{2,})(?:\.\d+)?([+%])$/.exec(children) ?? []
  if (!whole) return children
  // The styles get the end figure as --figure and the sign as data-unit, while the full text stays
  // in the element. The cast is needed because CSSProperties knows no custom properties.
  return (
    <span className="counts" data-unit={unit} style={{ '--figure': whole } as CSSProperties}>
      {children}
    </span>
  )
}

/**
 * The negative z-index puts it behind the text, and the isolate on the Band keeps it from sinking
 * behind the band itself. From the bottom up the layers are the faint photo, a shade from the
 * left, one from below, and a glow in the right half.
 */
function Background() {
  return (
    <div className="absolute inset-0 -z-10">
      <img
        src={heroDarkRestaurantUrl}
        alt="Premium South African restaurant running Tillora"
        width={1920}
        height={1080}
        className="size-full object-cover opacity-25 grayscale"
      />
      <div className="absolute inset-0 bg-linear-to-r from-background via-background/75 to-transparent" />
      <div className="absolute inset-0 bg-linear-to-t from-background to-50% to-transparent" />
      <div className="absolute inset-y-0 right-0 w-1/2 bg-[radial-gradient(closest-side,#00a0e333,transparent)]" />
    </div>
  )
}
