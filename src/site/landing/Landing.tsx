/*
 * Keeps whether the tour and the video are open, and stands between the two halves that need it.
 * The sections get functions that open them, the overlays get the state and the way to close.
 */
import { useCallback, useState } from 'react'
import './landing.css'
import { SiteLink } from '@/core/site/SiteLink'
import { SiteHeader } from '../SiteHeader'
import { siteButton } from '../siteButton'
import { LandingOverlays } from './LandingOverlays'
import { LandingSections } from './LandingSections'
import { useExactJumps } from './useExactJumps'

export function Landing() {
  const [tourOpen, setTourOpen] = useState(false)
  // The function stays the same from one drawing to the next. A new one each time would make the
  // memoised sections draw again at every opening and closing.
  const openTour = useCallback(() => setTourOpen(true), [])
  const [videoOpen, setVideoOpen] = useState(false)
  const openVideo = useCallback(() => setVideoOpen(true), [])
  useExactJumps()

  return (
    <div data-landing>
      <SiteHeader signInFromMenu>
        <SiteLink href="/auth?mode=signup" className={siteButton('filled', 'small', 'max-sm:px-3')}>
          Get Started
        </SiteLink>
      </SiteHeader>
      <LandingSections onTour={openTour} onVideo={openVideo} />
      <LandingOverlays
        tourOpen={tourOpen}
        onTourClose={() => setTourOpen(false)}
        videoOpen={videoOpen}
        onVideoOpenChange={setVideoOpen}
      />
    </div>
  )
}
