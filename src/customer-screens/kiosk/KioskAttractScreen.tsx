/*
 * Fills an idle kiosk with a slideshow, and calls onStart when it is touched anywhere. One index,
 * moved on by a timer, decides both which picture is visible and which of the small marks is wide.
 * The pictures are all in the page at once and differ only in opacity and scale, which is what
 * lets one fade into the next.
 */
import { Pointer } from 'lucide-react'
import { useEffect, useState } from 'react'
import { cn } from '@/ui/cn'
import { type Business, BusinessSign } from './KioskHeader'
import { KIOSK_ATTRACT_IMAGES } from './kioskDefaults'

const EACH_SHOWN_MS = 4000

/** The whole screen is one button: nobody has to find where it begins. */
export function KioskAttractScreen({ business, onStart }: { business: Business; onStart: () => void }) {
  const [shown, setShown] = useState(0)
  useEffect(() => {
    // Works from the index React hands over, because the effect runs once and would otherwise see
    // 0 for good. The remainder leads from the last picture back to the first: with three of them,
    // 0, 1, 2, 0.
    const next = () => setShown((at) => (at + 1) % KIOSK_ATTRACT_IMAGES.length)
    const timer = setInterval(next, EACH_SHOWN_MS)
    return () => clearInterval(timer)
  }, [])

  // Spans stand in for blocks throughout, since a button may not contain a div or a heading.
  // Fading takes 1.5 seconds but growing takes 8, twice as long as a picture is shown, so it is
  // still moving when it gives way to the next.
  return (
    <button type="button" className="relative block size-full overflow-hidden bg-black" onClick={onStart}>
      {/* The pictures stand upright: on a lying screen they have the right half. */}
      <span className="absolute inset-0 overflow-hidden landscape:left-1/2">
        {KIOSK_ATTRACT_IMAGES.map((image, at) => (
          <img
            key={image}
            src={image}
            alt=""
            className={cn(
              'absolute inset-0 size-full object-cover transition-[opacity,scale] duration-[1.5s,8s] ease-out',
              'motion-reduce:transition-none',
              at === shown ? 'scale-105 opacity-100' : 'scale-100 opacity-0',
            )}
          />
        ))}
        <span
          aria-hidden
          className="absolute inset-0 bg-linear-to-b from-black/70 via-black/20 to-black/85 landscape:bg-linear-to-r landscape:from-black landscape:via-black/10 landscape:to-transparent"
        />
      </span>
      <span className="absolute inset-0 flex flex-col items-center justify-between px-8 py-14 text-center text-white landscape:w-1/2 landscape:justify-center landscape:gap-14">
        <span className="grid justify-items-center gap-4">
          <span className="rounded-full bg-white/15 px-5 py-2 font-medium text-lg">Self-Service Kiosk</span>
          <BusinessSign business={business} className="size-24 rounded-2xl text-5xl low:size-18" />
          <span className="text-balance font-semibold text-6xl leading-none low:text-5xl">
            {business.name}
          </span>
          <span className="text-2xl text-white/85">Order & Pay — in seconds</span>
        </span>
        <span className="grid justify-items-center gap-6">
          <span className="flex items-center gap-4 rounded-full bg-white px-10 py-5 font-semibold text-3xl text-black">
            <Pointer aria-hidden className="size-9 animate-pulse motion-reduce:animate-none" />
            TOUCH TO START
          </span>
          <span aria-hidden className="flex gap-2">
            {KIOSK_ATTRACT_IMAGES.map((image, at) => (
              <span
                key={image}
                className={cn('h-2 rounded-full bg-white', at === shown ? 'w-8' : 'w-2 opacity-50')}
              />
            ))}
          </span>
        </span>
      </span>
    </button>
  )
}
