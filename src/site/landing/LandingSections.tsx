/*
 * Lists the sections of the page in their order, with the footer outside `main`. It holds no
 * state: the two callbacks come from above and go to the sections with buttons for them. The memo
 * compares these props by identity, so it helps only as long as the parent passes the same
 * functions each time.
 */
import { memo } from 'react'
import { MarketingFooter } from '../MarketingFooter'
import { BetaOfferSection } from './sections/BetaOfferSection'
import { CallToActionSection } from './sections/CallToActionSection'
import { ContactSection } from './sections/ContactSection'
import { FaqSection } from './sections/FaqSection'
import { FeaturesSection } from './sections/FeaturesSection'
import { FeatureTrustStrip } from './sections/FeatureTrustStrip'
import { FinanceLaunchSection } from './sections/FinanceLaunchSection'
import { HeroSection } from './sections/HeroSection'
import { HowItWorksSection } from './sections/HowItWorksSection'
import { IndustriesSection } from './sections/IndustriesSection'
import { PrepayOfferBand } from './sections/PrepayOfferBand'
import { PricingSection } from './sections/PricingSection'
import { TestimonialsSection } from './sections/TestimonialsSection'
import { ValuePointsStrip } from './sections/ValuePointsStrip'

interface LandingSectionsProps {
  /** Without it the page has no tour to offer. */
  onTour?: () => void
  /**
   * Serves two places: the first section, and the call to action near the end, whose `onDemoOpen`
   * opens the video here and not the tour.
   */
  onVideo: () => void
}

/** What the page says, from top to bottom. It isn't drawn again when a dialog opens above it. */
export const LandingSections = memo(({ onTour, onVideo }: LandingSectionsProps) => (
  <>
    <main>
      <HeroSection onDemoOpen={onTour} onWatchDemo={onVideo} />
      <ValuePointsStrip />
      <FeatureTrustStrip />
      <BetaOfferSection />
      <FinanceLaunchSection />
      <FeaturesSection />
      <IndustriesSection />
      <HowItWorksSection />
      <PricingSection />
      <TestimonialsSection />
      <FaqSection />
      <ContactSection />
      <CallToActionSection onDemoOpen={onVideo} />
      <PrepayOfferBand />
    </main>
    <MarketingFooter />
  </>
))
