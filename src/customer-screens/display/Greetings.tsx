/*
 * Draws the two full-screen greetings of the customer display: a welcome with logo and name, and a
 * thank-you with any change due. Both are plain functions of their props and keep no state, so
 * when each one shows is for the caller to decide. They share the scattered dots and the pulsing
 * rings, which are hidden from screen readers. Movement comes from CSS classes, and inline delays
 * put the parts in order.
 */
import type { CustomerDisplayThanks } from '@/pos/customer-display/messages'
import { cn } from '@/ui/cn'
import { BusinessLogo, DisplayFigure, DisplayScreen, Glow } from './DisplayScreen'

/** A longer one is written smaller, so that all of the greeting fits on a low screen. */
const LARGE_NAME = 24

interface GreetingProps {
  businessName: string
  logoUrl: string | null
}

/** Scattered, and each time in the same places. */
function Dots({ count, className }: { count: number; className: string }) {
  // Multiplying by 61 and 37, which share no factor with 100, spreads the dots and repeats no
  // place among the first hundred. Dot 0 lands at 7% / 13%, dot 1 at 68% / 50%, dot 2 at 29% /
  // 87%. Scales go round 0.6, 1 and 1.4. The negative delay starts each dot part of the way
  // through its animation, so that they don't all move in step.
  return (
    <div aria-hidden className="absolute inset-0 overflow-hidden">
      {Array.from({ length: count }, (_, place) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: a dot is nothing but its place
          key={place}
          className={cn('absolute', className)}
          style={{
            left: `${(place * 61 + 7) % 100}%`,
            top: `${(place * 37 + 13) % 100}%`,
            scale: 0.6 + (place % 3) * 0.4,
            animationDelay: `${-place * 0.7}s`,
          }}
        />
      ))}
    </div>
  )
}

/**
 * Both rings fill their nearest positioned ancestor, so a caller has to wrap them in a relative
 * box. Their colour is that box's text colour.
 */
const Rings = ({ className }: { className?: string }) =>
  ['', '[animation-delay:1.2s]'].map((delay) => (
    <span
      key={delay}
      aria-hidden
      className={cn('display-ring absolute inset-0 rounded-full border-2 border-current', delay, className)}
    />
  ))

/**
 * Delays of 150, 300 and 450 ms let the lines rise one after the other, behind the logo. A name of
 * exactly 24 characters still gets the large size; from 25 on it gets the smaller one.
 */
export const CustomerDisplayWelcomeOverlay = ({ businessName, logoUrl }: GreetingProps) => (
  <DisplayScreen className="items-center justify-center text-center">
    <Glow />
    <span aria-hidden className="display-sweep absolute inset-y-0 left-0 w-1/3" />
    <Dots count={14} className="display-float size-[0.3em] rounded-full bg-foreground/25" />
    <div className="relative grid justify-items-center gap-[0.6em]">
      <div className="relative grid place-items-center">
        <Rings className="-inset-[0.6em] opacity-0" />
        <BusinessLogo {...{ businessName, logoUrl }} className="display-rise text-[1.8em]" />
      </div>
      <p className="display-rise text-muted-foreground text-[1.2em]" style={{ animationDelay: '150ms' }}>
        Welcome to
      </p>
      <h1
        className={cn(
          'display-rise text-balance font-semibold leading-[1.1]',
          businessName.length > LARGE_NAME ? 'text-[2em]' : 'text-[3em]',
        )}
        style={{ animationDelay: '300ms' }}
      >
        {businessName}
      </h1>
      <p className="display-rise text-[1.2em]" style={{ animationDelay: '450ms' }}>
        We're ready when you are
      </p>
    </div>
  </DisplayScreen>
)

/** The change is being counted out while this shows. */
export const ThankYou = ({
  businessName,
  change,
  isRefund,
}: CustomerDisplayThanks & { businessName: string }) => (
  <DisplayScreen className="animate-fade-in items-center justify-center gap-[1em] bg-success text-center text-success-foreground">
    <Dots count={22} className="display-float size-[0.4em] rounded-[0.1em] bg-current opacity-35" />
    <div className="relative size-[4em]">
      <Rings />
      <svg aria-hidden viewBox="0 0 24 24" fill="none" stroke="currentColor" strokeWidth={1.5}>
        <circle cx={12} cy={12} r={11} />
        <path d="M7 12.5l3.5 3.5L17 9" pathLength={1} className="display-check" strokeLinecap="round" />
      </svg>
    </div>
    <h1 className="font-semibold text-[2.6em] leading-none">Thank you</h1>
    {change > 0 && (
      <p className="flex items-baseline gap-[0.6em] portrait:flex-col portrait:items-center">
        <span className="text-[1.4em]">{isRefund ? 'You get back' : 'Change'}</span>
        <DisplayFigure amount={change} size={3.6} />
      </p>
    )}
    <p>
      Please come again
      <br />
      We hope to see you soon at {businessName}
    </p>
  </DisplayScreen>
)
