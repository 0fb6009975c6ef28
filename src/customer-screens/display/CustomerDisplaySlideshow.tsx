/*
 * Fills the idle screen with the shop's pictures and products in turn, and now and then with a
 * brand screen. The caller owns the counter from `useSlideCount` and passes it in, so the show
 * goes on from where it was after another screen had its place. `CustomerDisplaySlideshow` derives
 * the position from that counter; `Pictures` draws the images from the counter itself, and
 * `SlideFrame` lays the text for that position over them. The tagline and the clock run on timers
 * of their own.
 */
import { useEffect, useState } from 'react'
import { clockTime, onShopClock } from '@/shared/clockTime'
import { cn } from '@/ui/cn'
import { BusinessLogo, DisplayScreen, displayAmount, Glow } from './DisplayScreen'
import { CUSTOMER_DISPLAY_SLIDE_INTERVAL_MS, CUSTOMER_DISPLAY_TAGLINES } from './displayDefaults'
import type { FollowedTill } from './followTill'

const TAGLINE_MS = 5000
const CLOCK_MS = 30_000
const BRAND_EVERY = 5
const MOST_DOTS = 8

/**
 * Without a `name` it is a picture that fills the screen. With one it is a product, shown in a
 * smaller frame beside its name and price.
 */
interface CustomerDisplaySlide {
  image: string
  name?: string
  price?: number
}

/**
 * The shop's own pictures come first, and the products follow in the order they were sent.
 */
export const slidesOf = ({ pictures, products }: FollowedTill): CustomerDisplaySlide[] => [
  ...pictures.map((image) => ({ image })),
  ...products.map(({ image_url, name, price }) => ({ image: image_url, name, price })),
]

/** Counts on while a sale covers the slides: each gets its turn, also in a shop where nobody waits for long. */
export function useSlideCount(isRotating: boolean): number {
  const [count, setCount] = useState(0)
  useEffect(() => {
    // With a single slide there is nothing to turn, so no timer runs. The count stays where it is
    // and goes on from there if slides are added.
    if (!isRotating) return
    const timer = setInterval(() => setCount((before) => before + 1), CUSTOMER_DISPLAY_SLIDE_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [isRotating])
  return count
}

interface CustomerDisplaySlideshowProps extends Pick<FollowedTill, 'businessName' | 'logoUrl'> {
  slides: CustomerDisplaySlide[]
  /** How many slides have had their turn. */
  count: number
}

export function CustomerDisplaySlideshow({ slides, count, ...business }: CustomerDisplaySlideshowProps) {
  // The count only grows, so the remainder finds the slide: 13 with 5 slides is position 3. An
  // empty list needs the guard, as a remainder by 0 is NaN.
  const position = slides.length > 0 ? count % slides.length : 0
  // With 12 slides, the brand screen comes at positions 5 and 10. Position 0 is left out, so a
  // round opens with a slide, and a list of up to 5 slides doesn't bring it up. Without slides it
  // is all there is.
  const isBrand = slides.length === 0 || (position > 0 && position % BRAND_EVERY === 0)
  return (
    <DisplayScreen className="text-white">
      <Glow />
      <Pictures slides={slides} count={count} />
      {isBrand ? (
        <CustomerDisplayBrandScreen {...business} />
      ) : (
        <SlideFrame {...business} slides={slides} position={position} />
      )}
    </DisplayScreen>
  )
}

/** The one before fades out under the present one, and the next is loaded already. */
function Pictures({ slides, count }: Pick<CustomerDisplaySlideshowProps, 'slides' | 'count'>) {
  // At count 7 these are turns 6, 7 and 8. They are keyed by turn, so at count 8 the elements of 7
  // and 8 remain and only swap their opacity, which makes the cross-fade. The image can't be the
  // key: with two slides, the one before and the next are the same picture.
  const turns = slides.length > 1 ? [count - 1, count, count + 1] : [count]
  return turns.map((turn) => {
    // At count 0 the turn before is -1, and `at` then takes the last slide. With an empty list the
    // remainder is NaN, which `at` reads as 0, so it finds nothing and nothing is drawn.
    const slide = slides.at(turn % slides.length)
    return (
      slide && (
        <div
          key={turn}
          className={cn(
            'absolute overflow-hidden transition-opacity duration-700',
            slide.name ? PRODUCT_PLACE : 'inset-0',
            turn !== count && 'opacity-0',
          )}
        >
          <img
            src={slide.image}
            alt=""
            className={cn(
              'size-full object-cover',
              turn % 2 === 0 ? 'origin-center' : 'origin-top-right',
              turn <= count && 'display-zoom',
            )}
          />
        </div>
      )
    )
  })
}

/** Pictures of goods are small and square: over the whole screen they would be blurred, and half of them cut off. */
const PRODUCT_PLACE =
  'top-[5em] right-[1.5em] bottom-[3.5em] w-[40vw] rounded-[1em] bg-white/10 portrait:bottom-[11em] portrait:left-[1.5em] portrait:w-auto'

/**
 * `position` must be an index within `slides`.
 */
interface SlideFrameProps extends Pick<FollowedTill, 'businessName' | 'logoUrl'> {
  slides: CustomerDisplaySlide[]
  position: number
}

function SlideFrame({ slides, position, businessName, logoUrl }: SlideFrameProps) {
  // The frame is rendered only when there are slides, and a remainder by their number is within
  // the list. A missing price counts as 0, and then no price is shown.
  const { name, price = 0 } = slides[position]!
  return (
    <>
      {!name && (
        <div className="absolute inset-0 bg-linear-to-b from-black/65 via-35% via-black/20 to-black/85" />
      )}
      <header className="relative flex items-start justify-between gap-[1em]">
        <div className="flex min-w-0 items-center gap-[0.7em]">
          <BusinessLogo {...{ businessName, logoUrl }} />
          <p className="min-w-0 text-[0.8em]">
            Welcome to
            <span className="line-clamp-2 font-semibold text-[1.5em] leading-[1.15] portrait:text-[1.1em]">
              {businessName}
            </span>
          </p>
        </div>
        <Clock />
      </header>
      <div className="relative mt-auto">
        {name ? (
          <div key={name} className="display-rise landscape:w-[50vw]">
            <p>✦ Featured</p>
            <p className="wrap-anywhere line-clamp-3 font-semibold text-[2.2em] leading-[1.15]">{name}</p>
            {price > 0 && <p className="text-[1.4em] tabular-nums">from {displayAmount(price)}</p>}
          </div>
        ) : (
          <Tagline />
        )}
        <footer className="mt-[1em] flex items-center justify-between text-[0.7em]">
          <span aria-hidden className="flex gap-[0.5em]">
            {slides.slice(0, MOST_DOTS).map(({ image }, at) => (
              <span
                key={image}
                className={cn(
                  'h-[0.4em] rounded-full',
                  at === position ? 'w-[2em] bg-white' : 'w-[0.4em] bg-white/50',
                )}
              />
            ))}
          </span>
          Powered by Tillora
        </footer>
      </div>
    </>
  )
}

/**
 * Keeps its count while one full-screen picture follows another, and begins with the first tagline
 * again after a product or the brand screen, since it is unmounted then. The count is also the key
 * of the paragraph, so each new text is a new element and rises again.
 */
function Tagline() {
  const [count, setCount] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => setCount((before) => before + 1), TAGLINE_MS)
    return () => clearInterval(timer)
  }, [])
  return (
    <p key={count} className="display-rise text-balance font-semibold text-[2em] leading-[1.15]">
      “{CUSTOMER_DISPLAY_TAGLINES[count % CUSTOMER_DISPLAY_TAGLINES.length]}”
    </p>
  )
}

/**
 * Reads the time anew every `CLOCK_MS`, so the minute on the screen can lag by up to half a
 * minute. The weekday and month are written in the language of the browser.
 */
function Clock() {
  const [now, setNow] = useState(() => new Date())
  useEffect(() => {
    const timer = setInterval(() => setNow(new Date()), CLOCK_MS)
    return () => clearInterval(timer)
  }, [])
  return (
    <p className="shrink-0 text-right text-[0.8em]">
      <span className="block font-semibold text-[2em] tabular-nums leading-none">{clockTime(now)}</span>
      {onShopClock(now).toLocaleDateString(undefined, { weekday: 'long', day: 'numeric', month: 'long' })}
    </p>
  )
}

const STRENGTHS = [
  ['POS', 'Lightning fast'],
  ['KDS', 'Kitchen synced'],
  ['Loyalty', 'Built-in'],
] as const

const SITE: string = import.meta.env.VITE_PRODUCTION_ORIGIN || import.meta.env.VITE_VENDOR_WEBSITE || ''

/**
 * Has a background of its own over the whole area, which covers the pictures that are still drawn
 * beneath it. The shop's logo and name stand in the footer only when there is a logo; the name in
 * the middle is there in either case.
 */
function CustomerDisplayBrandScreen({
  businessName,
  logoUrl,
}: Pick<FollowedTill, 'businessName' | 'logoUrl'>) {
  return (
    <div className="absolute inset-0 flex flex-col items-center justify-between bg-background p-[1.5em] text-center">
      <Glow />
      <div className="relative self-end">
        <Clock />
      </div>
      <div className="relative grid justify-items-center gap-[0.5em]">
        <p className="text-white/80">{businessName} runs on</p>
        <p className="flex items-center gap-[0.4em] font-semibold text-[2.6em] leading-none">
          <BusinessLogo businessName="Tillora" logoUrl={null} className="size-[1.8em] text-[0.55em]" />
          Tillora
        </p>
        <p className="text-[1.1em]">Smart POS for modern hospitality</p>
        <p className="text-[0.8em] text-white/80">
          Faster orders. Smarter inventory. Happier customers.
          <br />
          Built right here in South Africa.
        </p>
        <dl className="mt-[0.5em] flex gap-[2em]">
          {STRENGTHS.map(([name, text]) => (
            <div key={name}>
              <dt className="font-semibold">{name}</dt>
              <dd className="text-[0.75em] text-white/80">{text}</dd>
            </div>
          ))}
        </dl>
      </div>
      <footer className="relative flex w-full items-center justify-center gap-[1em] text-[0.8em]">
        {logoUrl && (
          <span className="mr-auto flex items-center gap-[0.6em]">
            <BusinessLogo {...{ businessName, logoUrl }} />
            {businessName}
          </span>
        )}
        {SITE && (
          <span className={cn(logoUrl && 'mr-auto')}>
            Want this for your business?{' '}
            <b className="rounded-full bg-white/15 px-[0.8em] py-[0.25em] font-semibold">
              {SITE.replace(/^https?:\/\//, '')}
            </b>
          </span>
        )}
      </footer>
    </div>
  )
}
