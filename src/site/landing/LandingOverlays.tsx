/*
 * Puts the tour, the video and the chat above the page, each split off through a dynamic import
 * and mounted no sooner than it is wanted. The first two wait for their open flag, the chat for
 * the page to have loaded.
 */
import { type ReactNode, Suspense, useState } from 'react'
import { onDemand } from '@/shared/onDemand'
import { usePageLoaded } from '../usePageLoaded'

const DemoVideoDialog = onDemand(() => import('./DemoVideoDialog'))
const GuidedProductTour = onDemand(() => import('../tour/GuidedProductTour'))
const PublicChatWidget = onDemand(() => import('@/assistant/public/PublicChatWidget'))

interface LandingOverlaysProps {
  tourOpen: boolean
  onTourClose: () => void
  videoOpen: boolean
  onVideoOpenChange: (open: boolean) => void
}

/** What lies above the page. Its files come when somebody opens it. */
export function LandingOverlays({
  tourOpen,
  onTourClose,
  videoOpen,
  onVideoOpenChange,
}: LandingOverlaysProps) {
  return (
    <>
      <OnceWanted wanted={tourOpen}>
        <GuidedProductTour open={tourOpen} onClose={onTourClose} />
      </OnceWanted>
      <OnceWanted wanted={videoOpen}>
        <DemoVideoDialog open={videoOpen} onOpenChange={onVideoOpenChange} />
      </OnceWanted>
      <OnceWanted wanted={usePageLoaded()}>
        <PublicChatWidget />
      </OnceWanted>
    </>
  )
}

/** From the first time on it stays, to close in its own way. */
function OnceWanted({ wanted, children }: { wanted: boolean; children: ReactNode }) {
  const [isThere, setIsThere] = useState(wanted)
  // Setting state while drawing makes React start this component over at once, and the check of
  // `isThere` keeps that from repeating. When `wanted` falls back to false the children stay
  // mounted and see `open` as false, which lets them finish closing.
  if (wanted && !isThere) setIsThere(true)
  return isThere && <Suspense>{children}</Suspense>
}
