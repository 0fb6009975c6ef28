/*
 * Invites the visitor to sign up for a trial and, where the page hands in a way to open it, to
 * book a demo. The trial is a link to the sign-up mode of /auth and needs no state here. The line
 * about customers comes from CLAIMS and is left out when its text is empty.
 */
import { ArrowRight } from 'lucide-react'
import { SiteLink } from '@/core/site/SiteLink'
import { Band } from '../../Band'
import { CLAIMS } from '../../content/claims'
import { SLIDING_ARROW, siteButton } from '../../siteButton'

/**
 * Without onDemoOpen there is no demo button at all, rather than one that does nothing.
 */
export function CallToActionSection({ onDemoOpen }: { onDemoOpen?: () => void }) {
  return (
    <Band tone="navy" className="bg-[radial-gradient(closest-side,#00a0e326,transparent)]">
      <div className="mx-auto grid max-w-4xl justify-items-center gap-6 rounded-2xl border border-primary/40 bg-primary/10 px-5 py-12 text-center sm:px-12">
        <h2 className="site-heading font-bold sm:text-5xl">
          Ready to run your business
          <br />
          <span className="text-primary">from one platform?</span>
        </h2>
        {CLAIMS.customers.value && (
          <p className="max-w-2xl text-balance text-lg text-muted-foreground">{CLAIMS.customers.value}</p>
        )}
        <div className="flex flex-wrap justify-center gap-3">
          <SiteLink href="/auth?mode=signup" className={siteButton('filled')}>
            Start Trial <ArrowRight aria-hidden className={SLIDING_ARROW} />
          </SiteLink>
          {onDemoOpen && (
            <button type="button" onClick={onDemoOpen} className={siteButton('outline')}>
              Book a Demo
            </button>
          )}
        </div>
      </div>
    </Band>
  )
}
