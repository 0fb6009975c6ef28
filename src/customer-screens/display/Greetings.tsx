import type { CustomerDisplayThanks } from '@/pos/customer-display/messages'
import { cn } from '@/ui/cn'
import { BusinessLogo, DisplayFigure, DisplayScreen, Glow } from './DisplayScreen'

/** A longer one is written smaller, so that all of the greeting fits on a low screen. */
const LARGE_NAME = 24

interface GreetingProps {
  businessName: string
  logoUrl: string | null
}

export const CustomerDisplayWelcomeOverlay = ({ businessName, logoUrl }: GreetingProps) => (
  <DisplayScreen className="items-center justify-center text-center">
    <Glow />
    <div className="relative grid justify-items-center gap-[0.6em]">
      <BusinessLogo {...{ businessName, logoUrl }} className="display-rise text-[1.8em]" />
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
    <div className="relative size-[4em]">
      <span aria-hidden className="display-ring absolute inset-0 rounded-full border-2 border-current" />
      <span
        aria-hidden
        className="display-ring absolute inset-0 rounded-full border-2 border-current [animation-delay:1.2s]"
      />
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
