import { useCallback, useState } from 'react'
import { LandingHeader } from './LandingHeader'
import { LandingOverlays } from './LandingOverlays'
import { LandingSections } from './LandingSections'

export function Landing() {
  const [tourOpen, setTourOpen] = useState(false)
  const [videoOpen, setVideoOpen] = useState(false)
  const openTour = useCallback(() => setTourOpen(true), [])
  const openVideo = useCallback(() => setVideoOpen(true), [])
  const closeTour = useCallback(() => setTourOpen(false), [])

  return (
    <>
      <LandingHeader />
      <LandingSections onTour={openTour} onVideo={openVideo} />
      <LandingOverlays
        tourOpen={tourOpen}
        onTourClose={closeTour}
        videoOpen={videoOpen}
        onVideoOpenChange={setVideoOpen}
      />
    </>
  )
}
