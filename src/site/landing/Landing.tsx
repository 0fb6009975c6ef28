import { useCallback, useState } from 'react'
import './landing.css'
import { LandingHeader } from './LandingHeader'
import { LandingOverlays } from './LandingOverlays'
import { LandingSections } from './LandingSections'

export function Landing() {
  const [videoOpen, setVideoOpen] = useState(false)
  const openVideo = useCallback(() => setVideoOpen(true), [])

  return (
    <div data-landing>
      <LandingHeader />
      <LandingSections onVideo={openVideo} />
      <LandingOverlays videoOpen={videoOpen} onVideoOpenChange={setVideoOpen} />
    </div>
  )
}
