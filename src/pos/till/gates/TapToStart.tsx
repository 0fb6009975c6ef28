/*
 * Covers the whole till with a layer that turns the first tap into a request for full screen. It
 * comes and goes with the till's own state, which enterTillFullscreen sets and the watch on
 * fullscreenchange corrects.
 */
import { Monitor } from 'lucide-react'
import { Button } from '@/ui/Button'
import { enterTillFullscreen } from '../fullscreen'
import { useTill, useTillState } from '../useTill'

/** Browsers go to full screen only when somebody touches the page. */
export function TapToStart() {
  const till = useTill()
  const isFullscreen = useTillState(({ screen }) => screen.isFullscreen)
  const leavingTill = useTillState(({ screen }) => screen.leavingTill)
  // The till's flag is asked, not the document: it becomes true even where the browser refuses, or
  // this layer would never go away. While the till is being left, the loss of full screen is
  // intended and must not bring the layer back.
  if (isFullscreen || leavingTill) return null
  const key = 'rounded-sm border bg-muted px-2 py-0.5 font-sans text-sm'
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the button in it serves the keyboard
    <section
      aria-label="Tap to start shift in fullscreen"
      className="fixed inset-0 z-60 grid animate-fade-in place-content-center justify-items-center gap-4 bg-background/95 p-6 text-center"
      onClick={() => enterTillFullscreen(till)}
    >
      <Monitor aria-hidden className="size-15 text-muted-foreground" />
      <h2 className="font-semibold text-2xl">Tap to Start Shift</h2>
      <p className="text-muted-foreground">
        The terminal will lock into fullscreen. Press <kbd className={key}>Lock</kbd> or{' '}
        <kbd className={key}>Logout</kbd> to exit.
      </p>
      <Button size="lg">Enter Fullscreen</Button>
    </section>
  )
}
