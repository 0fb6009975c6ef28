/*
 * Draws one screen view from the `view` it is given and keeps no state of its own. The phase picks
 * the badge, the icon and the line under the title. The picture appears once the phase is live and
 * a stream is there; until then the black box holds a text.
 */
import { Eye, Monitor, X } from 'lucide-react'
import { useCallback } from 'react'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { Alert } from '@/ui/page/Alert'
import { Card, CardAction, CardContent, CardDescription, CardHeader, CardTitle } from '@/ui/page/Card'
import type { ScreenView } from './useScreenView'

/**
 * A phase with undefined gets no line under the title. Its key must still be here, so that looking
 * up by phase type-checks.
 */
const WORDS = {
  requesting: undefined,
  connecting: 'Waiting for device to accept and start sharing…',
  live: 'Live stream. View-only. It is black while a PIN pad or a password field is open.',
  failed: undefined,
}

export function ScreenViewCard({ view, onEnd }: { view: ScreenView; onEnd: () => void }) {
  const { device, phase, stream, error } = view
  const isLive = phase === 'live'
  // `toView` is one function for the whole module, so React calls it when the card appears and not
  // on each render, which would pull the page back while somebody scrolls.
  return (
    <Card ref={toView}>
      <CardHeader>
        <CardTitle className="flex items-center gap-2">
          {isLive ? (
            <span aria-hidden className="size-2 animate-pulse rounded-full bg-destructive" />
          ) : (
            <Monitor aria-hidden className="size-4" />
          )}
          Viewing {device.label}
        </CardTitle>
        {WORDS[phase] && <CardDescription>{WORDS[phase]}</CardDescription>}
        <CardAction>
          <Badge variant={isLive ? 'destructive' : 'secondary'}>{phase.toUpperCase()}</Badge>
          <Button size="sm" variant="outline" onClick={onEnd}>
            <X /> End session
          </Button>
        </CardAction>
      </CardHeader>
      <CardContent>
        {error && (
          <Alert variant="destructive" className="mb-3">
            {error}
          </Alert>
        )}
        <div className="flex aspect-video max-h-[75dvh] w-full items-center justify-center rounded-md bg-black text-white">
          {isLive && stream ? (
            <Video stream={stream} label={device.label} />
          ) : (
            <p className="flex flex-col items-center gap-2 text-center">
              <Eye aria-hidden className="size-8" />
              Awaiting device — consent banner showing for 10s
            </p>
          )}
        </div>
      </CardContent>
    </Card>
  )
}

/** The list of devices may be longer than the window. */
const toView = (card: HTMLElement | null) => card?.scrollIntoView({ block: 'nearest' })

function Video({ stream, label }: { stream: MediaStream; label: string }) {
  // React calls a ref again when the function changes. Tied to `stream`, it gives a new stream to
  // the same element, while other renders leave the picture running.
  const play = useCallback(
    (video: HTMLVideoElement | null) => {
      // React passes null when the element goes.
      if (!video) return
      video.srcObject = stream
      // A browser that waits for a click shows the first picture.
      video.play().catch(() => {})
    },
    [stream],
  )
  // Browsers let a muted video start without a click.
  return <video ref={play} muted playsInline aria-label={label} className="size-full object-contain" />
}
